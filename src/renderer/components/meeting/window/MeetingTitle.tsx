import { useT } from '@renderer/lib/i18n'
import { isEnter } from '@renderer/lib/keys'
import { pushRecordingStateToMain } from '@renderer/lib/live/main-state'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { windowWords } from './words'

const MAX_TITLE_LENGTH = 200

/** Reads as the page's heading, and can be typed over. */
export function MeetingTitle() {
  const { t } = useT(windowWords)
  const title = useMeetingStore((meeting) => meeting.title) ?? ''

  function tellOtherWindows(): void {
    if (useMeetingSession.getState().stoppedAt === null) pushRecordingStateToMain({ title })
  }

  return (
    <>
      <h1 className="sr-only">{title || t('meetingAppUntitled')}</h1>
      <input
        dir="auto"
        aria-label={t('meetingAppTitleLabel')}
        placeholder={t('meetingAppUntitled')}
        maxLength={MAX_TITLE_LENGTH}
        value={title}
        onChange={(event) => useMeetingStore.getState().setTitle(event.target.value)}
        onBlur={tellOtherWindows}
        onKeyDown={(event) => isEnter(event.nativeEvent) && event.currentTarget.blur()}
        className="field-sizing-content -mx-1.5 h-7 min-w-24 max-w-full truncate rounded-chip px-1.5 font-strong text-head outline-none transition placeholder:text-tx3 hover:bg-hover focus:inset-ring focus:inset-ring-acctx"
      />
    </>
  )
}
