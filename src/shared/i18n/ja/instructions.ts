export const instructions = {}
