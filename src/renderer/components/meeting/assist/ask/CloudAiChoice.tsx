/*
 * Draws the switch for cloud AI in one meeting and saves each flip of it. Turning on asks for
 * consent first; then the choice goes to the desktop side and the decision is fetched again. The
 * switch shows the fetched decision, not a local guess, so it moves once the refetch brings a new
 * value.
 */
import { Switch } from '@renderer/components/ui/Switch'
import { ensureAIConsent } from '@renderer/lib/consent'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useDesktopSetting } from '@renderer/lib/settings'
import { useId, useState } from 'react'
import { useCloudAiDecision } from '../use-cloud-ai-decision'
import { askBarWords } from './words'

/** For a live meeting on this computer, where on-device AI waits for the end. Not shown when a setting allows cloud AI for all. */
export function CloudAiChoice({ meetingSessionId }: { meetingSessionId: string }) {
  const { t } = useT(askBarWords)
  const id = useId()
  const isOnForAll = useDesktopSetting('local_recordings_ai') === 'cloud'
  const decision = useCloudAiDecision()
  const [hasFailed, setFailed] = useState(false)

  async function choose(wanted: boolean) {
    // Turning off skips the consent. Without consent nothing is saved, and the switch stays where
    // it was.
    if (wanted && !(await ensureAIConsent(t('meetingAskCloudChoiceReason')))) return
    const reply = await desktop.meeting
      .setCloudAiForMeeting(meetingSessionId, wanted)
      .catch(logFailure('[MeetingAsk] the choice of cloud AI was not saved:'))
    // A missing reply counts as a failure, like one whose ok is false.
    setFailed(!reply?.ok)
    await decision.refetch()
  }

  // Stands after the hooks, because React needs the same hooks in every render.
  if (isOnForAll) return null
  return (
    <div className="flex flex-wrap items-center gap-2 px-1 text-small text-tx2">
      <Switch id={id} checked={decision.data?.optedIn === true} onCheckedChange={choose} />
      <label htmlFor={id} title={t('meetingAskCloudChoiceReason')}>
        {t('meetingAskCloudChoice')}
      </label>
      {hasFailed && (
        <span role="alert" className="text-bad">
          {t('meetingAskCloudChoiceFailed')}
        </span>
      )}
    </div>
  )
}
