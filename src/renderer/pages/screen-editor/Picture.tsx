import type { ReactNode } from 'react'

interface PictureProps {
  /** Width divided by height. */
  aspect: number
  children: ReactNode
}

/** As large as the editor lets it be, above two rows of controls: so it stays as it is when the trimmer opens. */
export function Picture({ aspect, children }: PictureProps) {
  return (
    <div
      className="relative mx-auto shrink-0 overflow-hidden rounded-card bg-fill"
      style={{ aspectRatio: aspect, width: `min(100%, (100cqh - 6rem) * ${aspect})` }}
    >
      {children}
    </div>
  )
}
