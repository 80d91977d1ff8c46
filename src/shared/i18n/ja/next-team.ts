export const nextTeam = {}
