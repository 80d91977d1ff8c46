import { rename, rm, writeFile } from 'node:fs/promises'

export interface WriteWhole {
  mode?: number
  /** Where the text is written first, when a rest of it beside the file would do harm. */
  near?: string
}

/** Whoever reads the file meanwhile finds the old text or the new one, never half of either. */
export async function writeWhole(
  path: string,
  text: string,
  { mode, near = path }: WriteWhole = {},
): Promise<void> {
  const temporary = `${near}.tmp.${Date.now()}.${Math.random().toString(36).slice(2)}`
  try {
    await writeFile(temporary, text, { mode })
    await rename(temporary, path)
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  }
}
