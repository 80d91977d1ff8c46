import './attachments.css'
import { useState } from 'react'
import { baseName } from '../../../shared/attachments'
import { t } from '../../../shared/i18n'
import { Icon } from '../../icons/Icon'
import { extLabel } from './ext-label'
import { Lightbox } from './Lightbox'

export interface AttachmentItem {
  id: number
  path: string
  /** The thumbnail's address; null for a file that isn't an image, or can't be read. */
  url: string | null
}

interface AttachmentsProps {
  items: readonly AttachmentItem[]
  /** Without it they can only be looked at. */
  onRemove?(id: number): void
}

/** One tile high, however many there are. */
export function Attachments({ items, onRemove }: AttachmentsProps) {
  const [broken, setBroken] = useState<ReadonlySet<number>>(new Set())
  const [openId, setOpenId] = useState<number | null>(null)
  const open = items.find(item => item.id === openId)
  if (items.length === 0) return null
  return (
    <div className="attachments">
      {items.map(({ id, path, url }) => {
        const name = baseName(path)
        return (
          <span key={id} className="attachment">
            {url && !broken.has(id) ? (
              <button
                type="button"
                className="attachment-thumb"
                title={path}
                aria-label={t.chat.preview(name)}
                onClick={() => setOpenId(id)}
              >
                <img
                  src={url}
                  alt=""
                  data-attach="thumb"
                  onError={() => setBroken(all => new Set(all).add(id))}
                />
              </button>
            ) : (
              <span className="attachment-file" title={path} data-attach="file">
                <b>{extLabel(name)}</b>
                <span className="clip">{name}</span>
              </span>
            )}
            {onRemove && (
              <button
                type="button"
                className="attachment-remove"
                data-attach="remove"
                title={t.chat.detachShort}
                aria-label={t.chat.detach(name)}
                onClick={() => onRemove(id)}
              >
                <Icon name="close" size={10} />
              </button>
            )}
          </span>
        )
      })}
      {open?.url && <Lightbox path={open.path} url={open.url} onClose={() => setOpenId(null)} />}
    </div>
  )
}
