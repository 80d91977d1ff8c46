export const pending = {}
