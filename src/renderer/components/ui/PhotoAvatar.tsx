import { type ComponentProps, type ReactNode, useState } from 'react'
import { cn } from './cn'

interface PhotoAvatarProps extends Omit<ComponentProps<'span'>, 'children'> {
  src?: string | null
  /** Shown until the photo has loaded, and when it cannot be: usually initials. */
  fallback: ReactNode
  /** Without it the avatar is decoration. */
  alt?: string
  fallbackClassName?: string
}

/** 28 px unless sized. The fallback's disc is tinted with its text colour. */
export function PhotoAvatar({ src, fallback, alt, className, fallbackClassName, ...props }: PhotoAvatarProps) {
  const [loadedSource, setLoadedSource] = useState<string>()
  const [failedSource, setFailedSource] = useState<string>()
  const source = src && src !== failedSource ? src : null
  const showsPhoto = source !== null && source === loadedSource

  return (
    <span
      {...(alt ? { role: 'img', 'aria-label': alt } : { 'aria-hidden': true })}
      data-photo-avatar={showsPhoto ? 'photo' : 'initials'}
      className={cn(
        'relative inline-grid size-7 shrink-0 select-none place-items-center overflow-hidden rounded-round font-strong text-note text-tx2',
        !showsPhoto && ['bg-current/15', fallbackClassName],
        className,
      )}
      {...props}
    >
      {!showsPhoto && fallback}
      {source && (
        <img
          key={source}
          src={source}
          alt=""
          referrerPolicy="no-referrer"
          draggable={false}
          onLoad={() => setLoadedSource(source)}
          onError={() => setFailedSource(source)}
          className={cn('absolute inset-0 size-full object-cover', !showsPhoto && 'opacity-0')}
        />
      )}
    </span>
  )
}
