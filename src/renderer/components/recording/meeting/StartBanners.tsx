/*
 * Holds the banners of the start screen: a start that failed, a calendar event that is still far
 * off, and a model that must be downloaded again. The first two read the start screen store and
 * render nothing while their entry is empty, so dismissing them means clearing that entry. The
 * third has no condition or dismissal of its own and is shown for as long as its parent renders
 * it.
 */
import { Button } from '@renderer/components/ui/Button'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { eventTimeLabel } from '@renderer/lib/calendar/upcoming'
import { explainError } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { downloadModel } from '@renderer/lib/local-mode/model-states'
import type { StartEngine } from '@renderer/lib/local-mode/start-engine'
import { notify } from '@renderer/lib/notify'
import { openRecordAndUpload } from '@renderer/meeting/start/open-start'
import { fillStartScreen, forgetEvent, useStartScreenStore } from '@renderer/meeting/start/start-screen-store'
import { startWords } from '@renderer/meeting/start/words'
import { startScreenWords } from './start-words'

interface StartProblemBannerProps {
  canUseLocal: boolean
  onStart(engine: StartEngine): void
}

/**
 * Shows why a start failed, with up to two ways on: recording now and uploading later, or starting
 * once with the other engine.
 */
export function StartProblemBanner({ canUseLocal, onStart }: StartProblemBannerProps) {
  const { t } = useT(startScreenWords)
  const problem = useStartScreenStore((screen) => screen.problem)
  if (!problem) return null

  // An offer to start locally is dropped when this computer can't do it; an offer of the cloud
  // passes unchanged. Without an offer there is no action button.
  const offer = problem.offer === 'local' && !canUseLocal ? undefined : problem.offer
  const action = offer && {
    label: t(offer === 'cloud' ? 'startOnceCloud' : 'startOnceLocal'),
    onClick: () => onStart(offer),
  }
  // With an upload possible, both buttons move into the body, and the banner's own action stays
  // undefined so that the offer doesn't appear twice.
  const ways = problem.canUpload && (
    <span className="mt-2 flex flex-wrap gap-2">
      <RecordAndUpload />
      {action && (
        <Button size="sm" onClick={action.onClick}>
          {action.label}
        </Button>
      )}
    </span>
  )
  return (
    <NotificationBanner
      ref={reveal}
      intent="error"
      title={problem.title}
      body={
        <>
          {problem.body}
          {ways}
        </>
      }
      action={ways ? undefined : action}
      onDismiss={() => useStartScreenStore.setState({ problem: null })}
    />
  )
}

/** Nobody is asked about an event that begins soon: the start screen has its name at once. */
export function FarEventBanner() {
  const { t, locale } = useT(startScreenWords)
  const event = useStartScreenStore((screen) => screen.farEvent)
  if (!event) return null
  // The current time is read while rendering and no timer runs here, so the label is only as fresh
  // as the last render.
  const time = eventTimeLabel(event.startTime, Date.now(), locale)
  return (
    <NotificationBanner
      intent="info"
      title={t('startFarEvent', { time })}
      body={<bdi>{event.title}</bdi>}
      action={{ label: t('startFarEventAction'), onClick: () => fillStartScreen(event) }}
      onDismiss={forgetEvent}
    />
  )
}

/** The way out for a language that the cloud cannot hear live. */
export function RecordAndUpload() {
  const { t } = useT(startWords)
  return (
    <Button size="sm" onClick={openRecordAndUpload}>
      {t('liveRecordAndUpload')}
    </Button>
  )
}

/** In a small window the person has scrolled down to Start. */
function reveal(banner: HTMLElement | null): void {
  // React passes null when the banner goes away. Because this function lives outside the
  // component, its identity is stable and a re-render doesn't scroll again; "nearest" leaves the
  // page still if the banner is already in view.
  banner?.scrollIntoView({ block: 'nearest' })
}

export function RedownloadBanner({ modelId, onStartOnCloud }: { modelId: string; onStartOnCloud(): void }) {
  const { t } = useT(startScreenWords)

  // Only an error is reported, as a notification; other outcomes pass silently here, and the
  // banner stays until the parent removes it.
  async function download() {
    const result = await downloadModel(modelId)
    if (result.outcome === 'error')
      notify('error', t('startRedownloadFailed', { reason: explainError(result.error, 'download') }))
  }

  return (
    <NotificationBanner
      intent="warning"
      data-reason="redownload"
      title={t('startRedownload')}
      body={
        <span className="mt-2 flex flex-wrap gap-2">
          <Button size="sm" onClick={download}>
            {t('startRedownloadAction')}
          </Button>
          <Button size="sm" onClick={onStartOnCloud}>
            {t('startOnceCloud')}
          </Button>
        </span>
      }
    />
  )
}
