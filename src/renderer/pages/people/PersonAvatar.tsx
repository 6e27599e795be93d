/*
 * Draws a person's picture, with the initials of the name as the fallback, in the colour that
 * belongs to the person's key.
 */
import { cn } from '@renderer/components/ui/cn'
import { PhotoAvatar } from '@renderer/components/ui/PhotoAvatar'
import { nameInitials } from '@renderer/lib/people/model'
import type { PersonRef } from '@shared/cloud/people'
import { speakerColour } from '@shared/speakers/colours'

interface PersonAvatarProps {
  /**
   * The photo is optional, so a bare reference to a person is enough.
   */
  person: PersonRef & { photoUrl?: string | null }
  /**
   * Handed to cn after the default size; the panel's header asks for a larger one this way.
   */
  className?: string
}

/** One person keeps one colour. */
export function PersonAvatar({ person: { key, name, photoUrl }, className }: PersonAvatarProps) {
  return (
    <PhotoAvatar
      src={photoUrl}
      fallback={nameInitials(name)}
      style={{ color: speakerColour(key) }}
      className={cn('size-9 text-small', className)}
      fallbackClassName="text-inherit"
    />
  )
}
