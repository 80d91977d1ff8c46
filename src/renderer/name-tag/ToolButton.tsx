import type { ComponentProps, ReactNode } from 'react'
import { Icon, type IconName } from '../icons/Icon'
import { NameTag } from './NameTag'
import { useQuietAfterPress } from './use-quiet-after-press'

interface ToolButtonProps extends Omit<ComponentProps<'button'>, 'name'> {
  icon: IconName
  name: string
  /** Where its name is shown. */
  side?: 'above' | 'below'
  onClick(): void
  /** Stands behind the icon. */
  children?: ReactNode
}

/** A button of the new layout that shows only an icon. */
export function ToolButton({
  icon,
  name,
  side = 'below',
  onClick,
  children,
  ...rest
}: ToolButtonProps) {
  const { hush, handlers } = useQuietAfterPress()
  return (
    <NameTag
      side={side}
      button={
        <button
          type="button"
          className="btn quiet tool figures"
          aria-label={name}
          {...rest}
          {...handlers}
          onClick={() => {
            hush()
            onClick()
          }}
        >
          <Icon name={icon} size={17} />
          {children}
        </button>
      }
    >
      {name}
    </NameTag>
  )
}
