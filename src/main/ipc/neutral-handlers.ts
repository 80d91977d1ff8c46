import type { IpcHandlers } from '../../shared/api-spec'

/**
 * The calls whose owner isn't built yet. Reading finds nothing, doing is refused; none of them
 * says that something was done. Whoever builds an owner moves its calls from here to
 * `buildHandlers`; the list ends empty and then goes.
 */
export const neutralHandlers = {
  getReplyStyle: () => ({ text: '', path: '', custom: false }),
} satisfies Partial<IpcHandlers>
