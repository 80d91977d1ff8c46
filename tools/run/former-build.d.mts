export function keepFormer(former: string, next: string): void
