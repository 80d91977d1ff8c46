export const nextSessions = {}
