import type { ComponentProps } from 'react'
import { Icon } from './Icon.tsx'
import type { IconName } from './iconPaths.ts'

export interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  readonly icon: IconName
  /** Its name, and its tooltip unless `title` says more. */
  readonly label: string
  readonly size?: number
}

export function IconButton({ icon, label, size = 17, className, ...button }: IconButtonProps) {
  return (
    <button
      type="button"
      title={label}
      {...button}
      className={className ? `icon-button ${className}` : 'icon-button'}
      aria-label={label}
    >
      <Icon name={icon} size={size} />
    </button>
  )
}
