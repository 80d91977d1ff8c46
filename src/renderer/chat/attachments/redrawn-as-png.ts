/** Null for what the browser can't draw. */
export async function redrawnAsPng(image: Blob): Promise<Blob | null> {
  try {
    const bitmap = await createImageBitmap(image)
    const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
    canvas.getContext('2d')?.drawImage(bitmap, 0, 0)
    bitmap.close()
    return await canvas.convertToBlob({ type: 'image/png' })
  } catch {
    return null
  }
}
