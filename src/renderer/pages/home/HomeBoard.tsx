import { WhatLeaves } from '@renderer/components/local-mode/WhatLeaves'
import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { AuroraLights } from '@renderer/components/ui/AuroraLights'
import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { LocalVoiceDefaultOnNotice, LocalVoiceOptInPrompt } from '@renderer/components/voice/prompts/LocalVoicePrompts'
import { useMyName } from '@renderer/lib/account/use-my-name'
import { useT } from '@renderer/lib/i18n'
import { finishedCountLine } from '@renderer/lib/library/finished-count'
import { isProvisional, useTranscripts } from '@renderer/lib/library/queries'
import { localModeHero, useOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import { useShowLocalMode } from '@renderer/lib/local-mode/show-local-mode'
import { useStartEngine } from '@renderer/lib/local-mode/start-engine'
import { type TranscribeTab, useTranscribeHubStore } from '@renderer/lib/navigation/hubs'
import { PLACES } from '@renderer/lib/navigation/places'
import { openCaptionsStart, openMeetingStart } from '@renderer/meeting/start/open-start'
import { ChevronRight, Download, Laptop, Mic } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { homeWords } from './words'

/** Keeps the line's room while there is nothing to say in it yet. */
const NO_BREAK_SPACE = '\u00a0'

export default function HomeBoard() {
  const { t } = useT(homeWords)
  const firstName = useMyName()?.split(/\s+/)[0]
  const list = useTranscripts()
  const recordings = isProvisional(list) ? undefined : list.data

  return (
    <>
      <AuroraLights />
      <PageTemplate
        title={firstName ? t('homeWelcome', { name: firstName }) : t('homeWelcomeNameless')}
        subtitle={
          recordings?.length === 0 ? t('homeNothingRecorded') : finishedCountLine(recordings ?? []) || NO_BREAK_SPACE
        }
      >
        <div className="grid grid-cols-1 @2xl/page:grid-cols-[minmax(0,1.3fr)_minmax(0,1fr)] gap-4 @4xl/page:gap-5">
          <Card
            tier={3}
            className="flex min-h-72 flex-col items-start rounded-window p-6 @4xl/page:min-h-81 @4xl/page:p-7.5"
          >
            <Voices />
            <Lead />
          </Card>
          <Ways />
          <LocalModeStep />
          <LocalVoiceDefaultOnNotice />
          <LocalVoiceOptInPrompt />
          <OnItsWay />
        </div>
      </PageTemplate>
    </>
  )
}

/** Four people taking turns: the heights of each one's bars. */
const TURNS = [
  { fill: 'fill-voice-1', heights: [10, 22, 40, 56, 34, 18] },
  { fill: 'fill-voice-4', heights: [26, 46, 60, 38, 20, 12] },
  { fill: 'fill-voice-3', heights: [24, 44, 54, 32, 16] },
  { fill: 'fill-voice-2', heights: [28, 50, 36, 22, 40, 26, 14, 8] },
]

const BARS = TURNS.flatMap(({ fill, heights }) => heights.map((height) => ({ fill, height }))).map((bar, index) => ({
  ...bar,
  x: index * 7,
}))

function Voices() {
  return (
    <svg aria-hidden viewBox="0 0 172 64" className="h-16 w-43 shrink-0 rtl:-scale-x-100">
      {BARS.map(({ fill, height, x }) => (
        <rect key={x} x={x} y={(64 - height) / 2} width={4} height={height} rx={2} className={fill} />
      ))}
    </svg>
  )
}

function Lead() {
  const { t } = useT(homeWords)
  const { engine } = useStartEngine()
  return (
    <>
      <h2 className="mt-auto pt-5 font-strong text-lead @4xl/page:text-[24px]/8">{t('v2HomeJobRecordTitle')}</h2>
      <p className="mt-1 max-w-110 text-pretty text-tx2 @4xl/page:text-read/6">{t('v2HomeJobRecordBody')}</p>
      <Button asChild variant="main" size="lg" className="mt-5">
        <Link to={PLACES.record.href} draggable={false} onClick={() => openMeetingStart()}>
          <Mic />
          {t('sidebarRecord')}
        </Link>
      </Button>
      <WhatLeaves start="meeting" engine={engine} isOnlyShown className="mt-4" />
    </>
  )
}

const WAY_CLASSES =
  'surface-2 flex flex-1 items-center gap-3.5 rounded-card px-4 py-3 text-start shadow-elev2 inset-ring inset-ring-edge-2 transition hover:inset-ring-line2 @4xl/page:gap-5 @4xl/page:px-5.5'

/** Three things that a newcomer can do at once. */
function Ways() {
  const { t } = useT(homeWords)
  const toCaptions = { to: PLACES.record.href, onClick: openCaptionsStart }
  const toHub = (tab: TranscribeTab) => ({
    to: PLACES.upload.href,
    onClick: () => useTranscribeHubStore.getState().requestFocus('active', tab),
  })
  return (
    <div className="flex flex-col gap-3">
      <Link {...toCaptions} draggable={false} className={WAY_CLASSES}>
        <Way title={t('v2HomeJobCaptionsTitle')} body={t('v2HomeJobCaptionsBody')}>
          <path d="M2 8v9" className="stroke-voice-1" />
          <path d="M2 28v9" className="stroke-voice-2" />
          <path d="M13 8h48M13 17h30M13 28h38M13 37h54" className="stroke-line2" />
        </Way>
      </Link>
      <Link {...toHub('upload')} draggable={false} className={WAY_CLASSES}>
        <Way title={t('v2HomeJobFileTitle')} body={t('v2HomeJobFileBody')}>
          <path
            d="M8 1h22l13 13v22a7 7 0 0 1-7 7H8a7 7 0 0 1-7-7V8a7 7 0 0 1 7-7z"
            className="fill-none stroke-2 stroke-line2"
          />
          <path d="M9 24v4M15.5 19v14M22 15v21M28.5 20v12M35 24v4" className="stroke-tx2" />
        </Way>
      </Link>
      <Link {...toHub('social')} draggable={false} className={WAY_CLASSES}>
        <Way title={t('v2HomeJobLinkTitle')} body={t('v2HomeJobLinkBody')}>
          <rect x="1" y="11" width="70" height="22" rx="11" className="fill-none stroke-2 stroke-line2" />
          <path d="M13 21v2M20 18.5v7M27 20v4" className="stroke-tx2" />
          <path d="M36 22h23" className="stroke-line2" />
        </Way>
      </Link>
    </div>
  )
}

/** `children` are the strokes of its drawing. */
function Way({ title, body, children }: { title: string; body: string; children: ReactNode }) {
  return (
    <>
      <svg
        aria-hidden
        viewBox="0 0 72 44"
        strokeWidth={4}
        strokeLinecap="round"
        className="w-14 shrink-0 @4xl/page:w-18 rtl:-scale-x-100"
      >
        {children}
      </svg>
      <span className="wrap-anywhere min-w-0 flex-1">
        <span className="block font-strong text-head">{title}</span>
        <span className="text-tx2">{body}</span>
      </span>
      <ChevronRight className="hidden text-tx3 @4xl/page:block rtl:-scale-x-100" />
    </>
  )
}

const STEPS = {
  setup: { title: 'homeSetupTitle', body: 'homeSetupBody', action: 'homeSetupAction', icon: Laptop },
  downloading: { title: 'homeGettingTitle', body: 'homeGettingBody', action: 'homeGettingAction', icon: Download },
} as const

/** Shows until this computer can transcribe by itself. */
function LocalModeStep() {
  const { t } = useT(homeWords)
  const readiness = useOfflineReadiness()
  const { showLocalMode } = useShowLocalMode()
  const hero = localModeHero(readiness)
  if (!showLocalMode || !readiness.loaded || hero.kind === 'ready') return null

  const { title, body, action, icon: Icon } = STEPS[hero.kind]
  return (
    <Card className="col-span-full flex flex-wrap items-center gap-x-6 gap-y-3">
      <div className="min-w-0 flex-1 basis-64">
        <h2 className="font-strong text-head">{t(title)}</h2>
        <p className="text-pretty text-tx2">{t(body)}</p>
        {hero.kind === 'downloading' && (
          <ProgressBar label={t(title)} value={hero.percent} className="mt-3 max-w-110" />
        )}
      </div>
      <Button asChild>
        <Link to="/settings?section=models" draggable={false}>
          <Icon />
          {t(action)}
        </Link>
      </Button>
    </Card>
  )
}

const COMING = [{ ...PLACES.calendar, line: 'comingCalendarTitle' }] as const

/** What later versions bring, each with the way to the page that will hold it. */
function OnItsWay() {
  const { t } = useT(homeWords)
  return (
    <Card className="col-span-full">
      <h2 className="mb-2 font-strong text-head">{t('homeComing')}</h2>
      <ul className="-mx-2 -mb-1.5 grid @xl/page:grid-cols-[repeat(auto-fit,minmax(13rem,1fr))] gap-x-4">
        {COMING.map(({ href, label, line, icon: Icon }) => (
          <li key={href}>
            <Link
              to={href}
              draggable={false}
              className="flex h-full gap-3 rounded-control p-2 transition-colors hover:bg-hover"
            >
              <Icon className="mt-0.5 text-tx3" />
              <span className="wrap-anywhere">
                <span className="block font-label">{t(label)}</span>
                <span className="block text-small text-tx2">{t(line)}</span>
              </span>
            </Link>
          </li>
        ))}
      </ul>
    </Card>
  )
}
