export const concierge = {}
