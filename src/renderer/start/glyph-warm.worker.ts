import type { WarmRequest } from './glyph-warm'

addEventListener('message', ({ data }: MessageEvent<WarmRequest>) => {
  if (typeof OffscreenCanvas !== 'undefined') {
    const pen = new OffscreenCanvas(1, 1).getContext('2d')
    if (pen) {
      pen.font = data.font
      pen.measureText(data.text)
    }
  }
  postMessage(null)
})
