import type { ChatPaneProps } from './chat-pane-props'

export type { ChatPaneProps, RevealRequest } from './chat-pane-props'

/**
 * One conversation in a scroll box of its own, as high as what holds it. Give it the session's id as
 * `key`: what was opened, typed or searched belongs to one conversation.
 */
export function ChatPane({ items, tail }: ChatPaneProps) {
  return (
    <div style={{ height: '100%', overflowY: 'auto' }}>
      {items.slice(-200).map(item => (
        <p key={item.id}>{'text' in item ? item.text : 'label' in item ? item.label : ''}</p>
      ))}
      {tail}
    </div>
  )
}
