export const THEMES = ['vantrel', 'classic', 'paper', 'black'] as const
export type Theme = (typeof THEMES)[number]
