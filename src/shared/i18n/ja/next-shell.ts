export const nextShell = {}
