export function lettersIn(
  prompt: string,
): { role: string; title: string; id: string; text: string }[]
