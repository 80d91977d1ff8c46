export const rebuild = {}
