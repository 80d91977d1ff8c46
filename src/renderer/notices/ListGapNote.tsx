import { listGapText } from '../../shared/session/list-gap'
import { useStore } from '../store/use-store'

/** Says in a list of sessions, for as long as it is so, that some are missing. */
export function ListGapNote() {
  const gap = useStore(state => state.listGap)
  return (
    gap && (
      <p className="failure" data-list-gap={gap}>
        {listGapText(gap)}
      </p>
    )
  )
}
