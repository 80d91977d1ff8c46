import './attachments.css'
import { baseName } from '../../../shared/attachments'
import { Modal } from '../../modal/Modal'

/** One image, as large as the window allows. */
export function Lightbox(props: { path: string; url: string; onClose(): void }) {
  const { path, url, onClose } = props
  const name = baseName(path)
  return (
    <Modal
      title={<span className="mono">{name}</span>}
      name="lightbox"
      size="image"
      onClose={onClose}
    >
      <img className="lightbox-image" src={url} alt={name} title={path} data-attach="full" />
    </Modal>
  )
}
