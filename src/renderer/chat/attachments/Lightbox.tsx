import './attachments.css'
import { baseName } from '../../../shared/attachments'
import { Modal } from '../../modal/Modal'

interface LightboxProps {
  url: string
  onClose(): void
  /** Says what it shows; a file without one is called by its name. */
  title?: string
  path?: string
}

/** One image, as large as the window allows. */
export function Lightbox({ url, onClose, title, path = '' }: LightboxProps) {
  const name = title ?? baseName(path)
  return (
    <Modal
      title={<span className={title ? undefined : 'mono'}>{name}</span>}
      name="lightbox"
      size="image"
      onClose={onClose}
    >
      <img
        className="lightbox-image"
        src={url}
        alt={name}
        title={path || undefined}
        data-attach="full"
      />
    </Modal>
  )
}
