/*
 * Draws the row of buttons for a meeting's video: saving it, saving its screenshots, discarding it
 * or finishing. The optional callbacks decide what appears, so a missing one removes its control
 * instead of disabling it. Each save tracks its own progress, while the busy prop disables the
 * buttons together.
 */
import { Button } from '@renderer/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useT } from '@renderer/lib/i18n'
import { Ellipsis, Film, Images, Trash2 } from 'lucide-react'
import { editorControlWords } from './words'

interface MeetingVideoActionBarProps {
  /** Where the meeting was transcribed, and so where its video goes. */
  engine: 'cloud' | 'local'
  /** Nothing can be started while a trim is being applied. */
  busy: boolean
  /** Both report their own failures. */
  onSaveLocally(): Promise<unknown>
  /** Missing when there are none. */
  onSaveScreenshots?(): Promise<unknown>
  /**
   * Called for both engines; only the label differs, "Attach" for the cloud and "Done" for local.
   */
  onDone(): void
  /** Missing when the meeting has the video already. */
  onDiscard?(): void
}

export function MeetingVideoActionBar({
  engine,
  busy,
  onSaveLocally,
  onSaveScreenshots,
  onDone,
  onDiscard,
}: MeetingVideoActionBarProps) {
  const { t } = useT(editorControlWords)
  // Separate busy flags: while the video is being saved only its own button shows loading, and the
  // others can still be used.
  const [saveVideo, isSavingVideo] = useBusyAction(onSaveLocally)
  // Hooks have to run at each render, so this one is called even without onSaveScreenshots. The
  // optional call would then resolve with undefined, but no button is drawn that could start it.
  const [saveScreenshots, isSavingShots] = useBusyAction(async () => onSaveScreenshots?.())
  return (
    <div className="flex flex-wrap items-center justify-end gap-2">
      {onDiscard && (
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <IconButton label={t('meetingVideoMore')} disabled={busy}>
              <Ellipsis />
            </IconButton>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end">
            <DropdownMenuItem variant="destructive" onSelect={onDiscard}>
              <Trash2 />
              {t('meetingVideoDiscard')}
            </DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      )}
      {onSaveScreenshots && (
        <Button disabled={busy} loading={isSavingShots} onClick={() => void saveScreenshots()}>
          <Images />
          {t('meetingVideoSaveShots')}
        </Button>
      )}
      <Button disabled={busy} loading={isSavingVideo} onClick={() => void saveVideo()}>
        <Film />
        {t('meetingVideoSave')}
      </Button>
      <Button variant="main" disabled={busy} onClick={onDone}>
        {t(engine === 'cloud' ? 'meetingVideoAttach' : 'meetingVideoDone')}
      </Button>
    </div>
  )
}
