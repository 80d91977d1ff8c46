export const nextSideB = {}
