/** The rooms of the new layout, in the order of their switch and of its keys. */
export const ROOMS = ['sessions', 'team'] as const
export type Room = (typeof ROOMS)[number]
