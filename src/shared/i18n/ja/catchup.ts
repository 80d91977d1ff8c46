export const catchup = {}
