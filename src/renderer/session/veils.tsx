import './veils.css'
import { t } from '../../shared/i18n'
import { useLinkOpening } from '../links/Links'
import { Spinner } from '../motion/marks'

/** Lies over the body of a session while a clicked link is on its way to the browser. */
export function LinkVeil() {
  return (
    useLinkOpening() && (
      <p className="session-veil" role="status" data-link-opening="">
        <Spinner /> {t.focus.openingBrowser}
      </p>
    )
  )
}

/** Lies over the page of a session while files are held over it. */
export function DropBand() {
  return (
    <div className="session-dropzone" data-attach="dropzone" aria-hidden="true">
      {t.focus.dropHere}
    </div>
  )
}
