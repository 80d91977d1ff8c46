export const nextSideA = {}
