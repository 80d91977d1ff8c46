import { requiredMissing, toSetupItems } from '../../shared/shell/setup-items'
import { useStore } from '../store/use-store'

/** Something that the application needs is missing on this Mac. */
export function useSetupAttention(): boolean {
  const setup = useStore(state => state.setup)
  return setup !== null && requiredMissing(toSetupItems(setup)) > 0
}
