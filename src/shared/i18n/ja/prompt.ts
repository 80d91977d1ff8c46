export const prompt = {}
