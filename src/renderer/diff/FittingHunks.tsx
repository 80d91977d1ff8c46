import { useLayoutEffect, useRef, useState } from 'react'
import { FileHunks, type FileHunksProps } from './FileHunks'
import type { HunkLayout } from './HunkView'

/** All that changed in one file: side by side as long as both sides have room for it. */
export function FittingHunks(props: Omit<FileHunksProps, 'layout'>) {
  const box = useRef<HTMLDivElement>(null)
  const [layout, setLayout] = useState<HunkLayout | null>(null)
  useLayoutEffect(() => {
    const own = box.current!
    const needed = own.firstElementChild as HTMLElement
    const choose = () => setLayout(own.clientWidth < needed.offsetWidth ? 'unified' : 'split')
    choose()
    const observer = new ResizeObserver(choose)
    observer.observe(own)
    return () => observer.disconnect()
  }, [])
  return (
    <div ref={box}>
      <i className="two-sides" />
      {layout && <FileHunks {...props} layout={layout} />}
    </div>
  )
}
