import { ICON_PATHS, type IconName, isIconName } from './iconPaths.ts'

export interface IconProps {
  readonly name: IconName
  readonly size?: number
  /** Without a label the icon is decoration. */
  readonly label?: string
  readonly className?: string
}

export function Icon({ name, size = 18, label, className }: IconProps) {
  return (
    <svg
      className={className ? `icon ${className}` : 'icon'}
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.75}
      strokeLinecap="round"
      strokeLinejoin="round"
      focusable="false"
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={label ? undefined : true}
    >
      {isIconName(name) && <path d={ICON_PATHS[name]} />}
    </svg>
  )
}
