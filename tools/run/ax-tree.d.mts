export function buildAxTree(root: string, platform?: NodeJS.Platform): void
