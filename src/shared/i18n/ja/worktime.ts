export const worktime = {}
