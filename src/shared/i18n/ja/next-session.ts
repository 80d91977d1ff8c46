export const nextSession = {}
