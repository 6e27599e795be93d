/** Invites somebody who has recorded a meeting to connect their calendar, so that the next one is a tap away. */

import { WhatLeaves } from '@renderer/components/local-mode/WhatLeaves'
import { ErrorBoundary } from '@renderer/components/page/ErrorBoundary'
import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { useUpcomingEvents } from '@renderer/lib/calendar/home-data'
import { fetchWithAuth, readJson } from '@renderer/lib/cloud/client'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import { useT } from '@renderer/lib/i18n'
import { decideLiveEngineNow } from '@renderer/lib/local-mode/live-engine'
import { loadStartEngine } from '@renderer/lib/local-mode/start-engine'
import { PLACES } from '@renderer/lib/navigation/places'
import { notify } from '@renderer/lib/notify'
import { markOnboardingItem } from '@renderer/lib/onboarding/record'
import { postEvent } from '@renderer/lib/reports/events'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { getDesktopSetting, loadDesktopSettings, setDesktopSetting } from '@renderer/lib/settings'
import { settleLiveLanguage } from '@renderer/meeting/start/live-language'
import type { NextMeetingPromptReply } from '@shared/cloud/calendar'
import { joinSentences } from '@shared/text/sentences'
import { MINUTE } from '@shared/time/durations'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Calendar } from 'lucide-react'
import { useEffect } from 'react'
import { Link } from 'react-router'
import { ConnectButtons } from './ConnectButtons'
import { usePromptStore } from './prompt-store'
import { nextMeetingWords } from './words'

/**
 * The card reads the offer under this key and `remind` invalidates it, so both must use the same
 * one, or the card would keep the state from before the reminder was stored.
 */
const OFFER_QUERY_KEY = ['next-meeting-prompt', 'offer']
/**
 * A string because it is stored as the setting and also shown in the button;
 * `readNextMeetingPromptOffer` turns it back into a number.
 */
const REMINDER_MINUTES = '5'

/**
 * Goes into the reported events as it stands.
 */
type Placement = 'desktop_home' | 'desktop_reader'

/**
 * Kept outside the component, so mounting the card again does not report the same placement twice.
 * Signing out empties it, and the next person is counted afresh.
 */
const reportedPlacements = new Set<Placement>()
onSignOutCleanup(() => reportedPlacements.clear())

interface PromptGateProps {
  placement: Placement
  /** The recording that is open. One that is only on this computer has none here. */
  transcriptId?: string | null
}

/** Asks the service whether the invitation is welcome, and shows nothing whenever that is in doubt. */
export function PromptGate(props: PromptGateProps) {
  // Both checks come before `EligiblePrompt` mounts, so nobody who is signed out or has dismissed
  // the card sets off its queries.
  const isSignedIn = useAuthStore(({ user }) => user !== null)
  const isDismissed = usePromptStore((prompt) => prompt.isDismissed)
  if (!isSignedIn || isDismissed) return null
  return (
    <ErrorBoundary>
      <EligiblePrompt {...props} />
    </ErrorBoundary>
  )
}

/**
 * Weighs the service's answer against the state of the calendar connections and mounts the card if
 * either that or an earlier press on a connect button calls for it.
 */
function EligiblePrompt({ placement, transcriptId = null }: PromptGateProps) {
  const userId = useAuthStore(({ user }) => user?.id)
  const isEngaged = usePromptStore((prompt) => prompt.isEngaged)
  // The key holds the user and the recording, so one account's answer is not reused for another
  // and opening a different recording asks again.
  const { data: eligibility } = useQuery({
    queryKey: ['next-meeting-prompt', userId, transcriptId],
    queryFn: () => fetchNextMeetingPromptEligibility(transcriptId),
    staleTime: 5 * MINUTE,
    refetchOnWindowFocus: false,
    retry: false,
  })
  const { connections, connected } = useUpcomingEvents()
  // Until the connections have been read successfully, a missing calendar proves nothing, so
  // nobody is invited on that ground.
  const isWelcome = eligibility?.show === true && connections.isSuccess && !connected
  // `isWelcome` turns false as soon as a calendar is connected. `isEngaged` keeps the card mounted
  // past that moment, so that it can say what comes next.
  return isWelcome || isEngaged ? <NextMeetingPromptCard placement={placement} isConnected={connected} /> : null
}

/** A failure never signs the person out. */
async function fetchNextMeetingPromptEligibility(transcriptId: string | null): Promise<NextMeetingPromptReply> {
  try {
    const path = withQuery(apiPath`/onboarding/next-meeting-prompt`, { client: 'desktop', transcriptId })
    const { show, reason } = await readJson<Partial<NextMeetingPromptReply>>(await fetchWithAuth(path, {}, false))
    // Nothing but a literal `true` counts as yes: a reply of `'yes'` gives `show: false`, and a
    // missing reason becomes empty text.
    return { show: show === true, reason: typeof reason === 'string' ? reason : '' }
  } catch {
    // The query sees a failure as an ordinary no, which then stays fresh for the same five minutes
    // as a real answer.
    return { show: false, reason: '' }
  }
}

/** `oneTap`: the reminder can start a recording on this computer by itself. */
async function readNextMeetingPromptOffer(): Promise<{ remindersOn: boolean; oneTap: boolean }> {
  // The setting is read synchronously below, so the settings have to be loaded by then.
  await loadDesktopSettings()
  // '5' gives 5 and so true, '0' gives false, and a missing setting parses to NaN, which is not
  // above 0 either.
  const remindersOn = Number.parseInt(getDesktopSetting('calendar_reminder_min') ?? '', 10) > 0
  // The live engine is worked out only if recordings start locally; both have to be 'local' before
  // one tap is promised.
  const oneTap = (await loadStartEngine()) === 'local' && (await findLocalEngine()) === 'local'
  return { remindersOn, oneTap }
}

async function findLocalEngine() {
  // A failed decision becomes undefined, which is not 'local', so the card falls back to the more
  // modest promise.
  const decision = await decideLiveEngineNow(await settleLiveLanguage()).catch(() => null)
  return decision?.engine
}

/**
 * Shows the invitation, or what follows once a calendar is connected. While the offer is still
 * loading it counts as no one tap and no reminders.
 */
function NextMeetingPromptCard({ placement, isConnected }: { placement: Placement; isConnected: boolean }) {
  const { t } = useT(nextMeetingWords)
  const { data: offer } = useQuery({
    queryKey: OFFER_QUERY_KEY,
    queryFn: readNextMeetingPromptOffer,
    retry: false,
  })
  // The placement is noted before the event is sent, so a second run of the effect finds it and
  // stops.
  useEffect(() => {
    if (reportedPlacements.has(placement)) return
    reportedPlacements.add(placement)
    void postEvent('next_meeting_prompt_shown', { surface: 'desktop', placement })
  }, [placement])

  function dismiss() {
    // The store hides the card at once through `PromptGate`; the two calls after it are not waited
    // for.
    usePromptStore.setState({ isDismissed: true })
    void markOnboardingItem('next_meeting_prompt_dismissed')
    void postEvent('next_meeting_prompt_dismissed', { surface: 'desktop', placement })
  }

  if (isConnected) return <WhatHappensNext oneTap={offer?.oneTap === true} remindersOn={offer?.remindersOn === true} />
  return (
    <Card aria-label={t('nextMeetingTitle')} className="flex flex-col gap-3">
      <div>
        <h2 className="font-strong text-head">{t('nextMeetingTitle')}</h2>
        <p className="mt-0.5 text-pretty text-tx2">
          {joinSentences(t('nextMeetingConnect'), t(offer?.oneTap ? 'nextMeetingOneTap' : 'nextMeetingReady'))}
        </p>
        {offer?.oneTap && <WhatLeaves start="meeting" engine="local" className="mt-2" />}
      </div>
      <div className="flex flex-wrap gap-2">
        <ConnectButtons
          size="sm"
          onConnect={(target) =>
            void postEvent('next_meeting_prompt_clicked', { surface: 'desktop', placement, target })
          }
        />
        <Button variant="ghost" size="sm" onClick={dismiss}>
          {t('nextMeetingNotNow')}
        </Button>
      </div>
    </Card>
  )
}

/**
 * Its Done button only sets the flag in the store, without the onboarding mark and the event that
 * `dismiss` sends.
 */
function WhatHappensNext({ oneTap, remindersOn }: { oneTap: boolean; remindersOn: boolean }) {
  const { t } = useT(nextMeetingWords)
  const queries = useQueryClient()
  // Reading them also fills this computer's copy, from which the reminders work.
  const { events } = useUpcomingEvents()
  // Stores first and invalidates second, so that the offer is read again with the new value.
  // `remindersOn` then turns true, which takes the button away and can change the sentence.
  async function remind(): Promise<void> {
    try {
      await setDesktopSetting('calendar_reminder_min', REMINDER_MINUTES)
      await queries.invalidateQueries({ queryKey: OFFER_QUERY_KEY })
    } catch (error) {
      console.warn('[NextMeetingPromptCard] the reminder was not stored:', error)
      notify('error', t('nextMeetingRemindFailed'))
    }
  }

  // One tap wins even while reminders are off, and the button to turn them on still shows then, as
  // it depends on `remindersOn` alone. A missing Google permission replaces whichever sentence is
  // chosen here.
  const next = oneTap ? 'nextMeetingAutoRecord' : remindersOn ? 'nextMeetingReminderOpens' : 'nextMeetingReminderOff'
  return (
    <Card aria-label={t('nextMeetingConnected')} className="flex flex-col gap-3">
      <div>
        <h2 className="font-strong text-head">{t('nextMeetingConnected')}</h2>
        <p role="status" className="mt-0.5 text-pretty text-tx2">
          {events.data?.googlePermissionMissing ? t('calendarGooglePermissionMissing') : t(next)}
        </p>
      </div>
      <div className="flex flex-wrap gap-2">
        {!remindersOn && (
          <Button size="sm" onClick={() => void remind()}>
            {t('nextMeetingRemind', { minutes: REMINDER_MINUTES })}
          </Button>
        )}
        <Button asChild size="sm">
          <Link to={PLACES.calendar.href} draggable={false}>
            <Calendar />
            {t('nextMeetingOpenCalendar')}
          </Link>
        </Button>
        <Button variant="ghost" size="sm" onClick={() => usePromptStore.setState({ isDismissed: true })}>
          {t('nextMeetingDone')}
        </Button>
      </div>
    </Card>
  )
}
