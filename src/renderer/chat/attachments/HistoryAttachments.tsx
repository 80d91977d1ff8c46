import { useEffect, useRef, useState } from 'react'
import { isImagePath } from '../../../shared/attachments'
import { Attachments } from './Attachments'

/** What was sent with an instruction. Of the files only the paths are left, and perhaps not even them. */
export function HistoryAttachments({ paths }: { paths: readonly string[] }) {
  const thumbnails = useThumbnails(paths)
  return (
    <Attachments
      items={paths.map((path, id) => ({ id, path, url: thumbnails.get(path) ?? null }))}
    />
  )
}

/** Each image is read once, however often the row is drawn. */
function useThumbnails(paths: readonly string[]): ReadonlyMap<string, string> {
  const [urls, setUrls] = useState<ReadonlyMap<string, string>>(new Map())
  const asked = useRef(new Set<string>())
  const images = paths.filter(isImagePath).join('\n')
  useEffect(() => {
    for (const path of images.split('\n')) {
      if (path === '' || asked.current.has(path)) continue
      asked.current.add(path)
      window.quorl.readImage(path).then(
        url => {
          if (url) setUrls(all => new Map(all).set(path, url))
        },
        () => {},
      )
    }
  }, [images])
  return urls
}
