/** Home until something was recorded: the ways to begin, and what is left to set up. */

import { CalendarConnectDialog } from '@renderer/components/onboarding/CalendarConnectDialog'
import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { cn } from '@renderer/components/ui/cn'
import { withoutAliasPrefix } from '@renderer/lib/audio/devices/labels'
import { leadStart } from '@renderer/lib/calendar/home'
import { calendarConnectionsQuery } from '@renderer/lib/calendar/home-data'
import { isConnected } from '@renderer/lib/calendar/requests'
import { useT } from '@renderer/lib/i18n'
import { localModeHero, useOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import { useShowLocalMode } from '@renderer/lib/local-mode/show-local-mode'
import { useRecordHubStore } from '@renderer/lib/navigation/hubs'
import { CHECKLIST_ITEMS, type ChecklistItemDef } from '@renderer/lib/onboarding/checklist'
import { useOnboardingState } from '@renderer/lib/onboarding/record'
import { LOOPBACK_LABEL } from '@shared/audio/loopback'
import { useQuery } from '@tanstack/react-query'
import { ArrowRight } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { Link, useNavigate } from 'react-router'
import { FirstStarts } from './FirstStarts'
import { DoneMark } from './ui'
import { homeWords } from './words'

export function FirstRunHome() {
  const { record } = useOnboardingState()
  return (
    <>
      <FirstStarts lead={leadStart(record?.job, record?.captionsFirst)} />
      <GettingStarted />
      <ThisComputer />
    </>
  )
}

const TASK_WORDS = {
  first_transcript: 'checklistTaskTranscript',
  first_enhance: 'checklistTaskEnhance',
  first_speaker_name: 'checklistTaskSpeaker',
  first_question: 'checklistTaskQuestion',
  local_mode_sample: 'checklistTaskLocal',
  first_export: 'checklistTaskExport',
} as const satisfies Record<ChecklistItemDef['id'], string>

function GettingStarted() {
  const { t } = useT(homeWords)
  const navigate = useNavigate()
  const { record, completedCount } = useOnboardingState()
  const calendar = useQuery(calendarConnectionsQuery)
  const [isConnecting, setConnecting] = useState(false)
  // Without the account's record every step would look open.
  if (!record) return null

  function begin({ route, recordHubTab }: ChecklistItemDef) {
    if (recordHubTab) useRecordHubStore.getState().requestFocus('active', recordHubTab)
    void navigate(route)
  }

  return (
    <Card aria-labelledby="home-steps">
      <h2 id="home-steps" className="mb-3 font-strong text-head">
        {t('homeGettingStarted')}{' '}
        <span className="ms-1 font-text text-small text-tx2">
          {t('homeStepsDone', { done: completedCount, all: CHECKLIST_ITEMS.length })}
        </span>
      </h2>
      <ul className="grid gap-x-8 gap-y-1 @3xl/page:grid-cols-2">
        {CHECKLIST_ITEMS.map((item) => (
          <Task
            key={item.id}
            title={t(TASK_WORDS[item.id])}
            done={Boolean(record.checklist[item.id])}
            onBegin={() => begin(item)}
          />
        ))}
        <Task
          title={t('checklistTaskCalendar')}
          isOptional
          done={isConnected(calendar.data)}
          onBegin={() => setConnecting(true)}
        />
      </ul>
      <CalendarConnectDialog open={isConnecting} onClose={() => setConnecting(false)} />
    </Card>
  )
}

interface TaskProps {
  title: string
  done: boolean
  isOptional?: boolean
  onBegin(): void
}

function Task({ title, done, isOptional, onBegin }: TaskProps) {
  const { t } = useT(homeWords)
  return (
    <li className="flex min-h-8 items-center gap-3">
      <DoneMark done={done} />
      <span className={cn('wrap-anywhere min-w-0 flex-1', done && 'text-tx2')}>
        {title} {isOptional && <span className="text-small text-tx3">{t('homeOptional')}</span>}
      </span>
      {!done && (
        <Button variant="ghost" size="icon-sm" aria-label={t('homeDoIt', { task: title })} onClick={onBegin}>
          <ArrowRight className="rtl:-scale-x-100" />
        </Button>
      )}
    </li>
  )
}

const LOCAL_MODE = {
  ready: { detail: 'homeLocalReady', action: 'homeSetUp' },
  setup: { detail: 'homeLocalSetup', action: 'homeSetUp' },
  downloading: { detail: 'homeLocalGetting', action: 'homeSeeDownload' },
} as const

function ThisComputer() {
  const { t } = useT(homeWords)
  const microphone = useDefaultMicrophone()
  const readiness = useOfflineReadiness()
  const { showLocalMode } = useShowLocalMode()
  const { kind } = localModeHero(readiness)
  const { detail, action } = LOCAL_MODE[kind]
  return (
    <Card aria-labelledby="home-computer">
      <h2 id="home-computer" className="mb-3 font-strong text-head">
        {t('homeThisComputer')}
      </h2>
      <ul className="flex flex-col gap-3">
        <SetupRow
          testId="microphone"
          done={microphone?.present === true}
          title={t('homeMicrophone')}
          detail={microphone ? (microphone.name ?? t(presenceWord(microphone))) : NOT_KNOWN_YET}
        />
        {showLocalMode && readiness.loaded && (
          <SetupRow
            testId="local"
            done={kind === 'ready'}
            title={t('homeLocalMode')}
            detail={t(detail)}
            action={
              <Button asChild size="sm">
                <Link
                  to="/settings?section=models"
                  draggable={false}
                  aria-label={kind === 'setup' ? t('homeSetUpLocalMode') : undefined}
                >
                  {t(action)}
                </Link>
              </Button>
            }
          />
        )}
      </ul>
    </Card>
  )
}

/** Keeps its line. */
const NOT_KNOWN_YET = '\u00a0'

function presenceWord({ present }: DefaultMicrophone) {
  if (present === null) return 'homeMicrophoneUnknown'
  return present ? 'homeMicrophoneFound' : 'homeMicrophoneNone'
}

interface SetupRowProps {
  done: boolean
  title: string
  detail: string
  /** Shown until the row is done. */
  action?: ReactNode
  testId: string
}

function SetupRow({ done, title, detail, action, testId }: SetupRowProps) {
  return (
    <li data-setup={testId} className="flex items-start gap-3">
      <DoneMark done={done} />
      <div className="wrap-anywhere min-w-0 flex-1">
        <p className={cn(done && 'text-tx2')}>{title}</p>
        <p className="text-pretty text-small text-tx2">{detail}</p>
      </div>
      {!done && action}
    </li>
  )
}

interface DefaultMicrophone {
  name: string | null
  /** Null when the devices can't be listed. */
  present: boolean | null
}

/** Null until the devices have been listed. */
function useDefaultMicrophone(): DefaultMicrophone | null {
  const [microphone, setMicrophone] = useState<DefaultMicrophone | null>(null)
  useEffect(() => {
    const watching = new AbortController()
    const read = () =>
      findDefaultMicrophone().then((found) => {
        if (!watching.signal.aborted) setMicrophone(found)
      })
    navigator.mediaDevices.addEventListener('devicechange', read, { signal: watching.signal })
    void read()
    return () => watching.abort()
  }, [])
  return microphone
}

async function findDefaultMicrophone(): Promise<DefaultMicrophone> {
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => null)
  if (!devices) return { name: null, present: null }
  const inputs = devices.filter(({ kind, label }) => kind === 'audioinput' && !label.includes(LOOPBACK_LABEL))
  const named = inputs.filter(({ label }) => label)
  const chosen = named.find(({ deviceId }) => deviceId === 'default') ?? named[0]
  const name = chosen ? withoutAliasPrefix(chosen.label) : null
  // On Linux the default microphone has no name but this.
  return { name: name === 'Default' ? null : name, present: inputs.length > 0 }
}
