export const workBoard = {}
