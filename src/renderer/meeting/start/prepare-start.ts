/** Everything that can refuse a start before a device is opened. A refusal is left on the start screen. */

import type { CaptureOptions } from '@renderer/lib/audio/capture-graph'
import { makeCaptureContext } from '@renderer/lib/audio/graph/open'
import { openCaptureAhead } from '@renderer/lib/audio/graph/open-ahead'
import { closeContext } from '@renderer/lib/audio/release'
import { getT } from '@renderer/lib/i18n'
import { recordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { offlineRecordingManager } from '@renderer/lib/live/device/manager'
import { deviceRecordingWords } from '@renderer/lib/live/device/words'
import { liveLanguageView } from '@renderer/lib/live/languages/picker'
import { getLiveLanguages } from '@renderer/lib/live/languages/queries'
import { decideLiveEngineNow, type NotReady } from '@renderer/lib/local-mode/live-engine'
import { loadStartEngine, type StartEngine } from '@renderer/lib/local-mode/start-engine'
import { notify } from '@renderer/lib/notify'
import {
  effectiveLocalCaptureMode,
  getActiveMeetingSnapshot,
  readLocalCaptureKind,
  reattachToActiveMeeting,
} from '@renderer/meeting/state/active-meeting'
import { isCapturingStatus } from '@renderer/meeting/state/live-managers'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { settleLiveLanguage } from './live-language'
import { resolveMeetingStartGuard } from './start-guard'
import { type StartProblem, useStartScreenStore } from './start-screen-store'
import { startWords } from './words'

/** `bar` is the offer beside a call that was noticed. */
export type MeetingTrigger = 'schedule' | 'reminder' | 'bar'

export interface StartRequest {
  navigate(route: string): unknown
  /** For this start only. By default the remembered one. */
  engine?: StartEngine
  /** Nobody is there to answer a question. */
  isUnattended?: boolean
  /** What began the meeting, unless the person pressed Start. */
  trigger?: MeetingTrigger
}

export type StartPlan = { language: string } & ({ engine: 'cloud' } | { engine: 'local'; sttModelId: string })

interface GuardedStart {
  source: CaptureOptions['source']
  /** What the person still has to say. With false they have changed their mind. */
  ask?(): Promise<boolean>
  start(plan: StartPlan): Promise<void>
}

/** Runs `start` unless another start is under way or this one is refused. The devices begin to open before it. */
export async function runGuardedStart(
  request: StartRequest,
  { source, ask = async () => true, start }: GuardedStart,
): Promise<void> {
  if (useStartScreenStore.getState().isStarting) return
  let releaseDevices = () => {}
  useStartScreenStore.setState({ isStarting: true, problem: null, notReady: null })
  try {
    const finding = findStartEngine(request)
    // When nothing may start, nobody asks for it.
    finding.catch(() => {})
    const allowing = mayCapture(request)
    // While the main process answers.
    const context = makeCaptureContext()
    releaseDevices = () => void closeContext(context)
    const plan = (await allowing) && acceptStart(await finding, request)
    if (!plan || !(await ask())) return
    releaseDevices = openCaptureAhead({ source, checkMicrophone: plan.engine === 'cloud', context })
    await start(plan)
  } finally {
    releaseDevices()
    useStartScreenStore.setState({ isStarting: false })
  }
}

async function mayCapture({ navigate }: StartRequest): Promise<boolean> {
  const snapshot = await getActiveMeetingSnapshot()
  const decision = resolveMeetingStartGuard({
    meetingActive: snapshot.active,
    meetingSessionId: snapshot.meetingSessionId,
    meetingTitle: snapshot.title,
    mainKind: snapshot.mainKind,
    localMode: effectiveLocalCaptureMode(readLocalCaptureKind(), useMeetingStore.getState().status),
  })
  const { t } = getT(startWords)
  if (decision.action === 'reattach') {
    await reattachToActiveMeeting(navigate, snapshot)
  } else if (decision.action === 'blocked') {
    const body = t(decision.scope === 'this-window' ? 'startBlockedHere' : 'startBlockedElsewhere')
    refuse({ title: t('startBlocked'), body })
  } else if (isLastRecorderStopping()) {
    refuse({ title: getT(deviceRecordingWords).t('recordLocalBusySaving') })
  } else {
    return true
  }
  return false
}

/** The last words of the meeting before are still on their way into its store, which a new meeting would empty. */
function isLastRecorderStopping(): boolean {
  return [recordingManager, offlineRecordingManager].some((recorder) => {
    const { status } = recorder.getState()
    return status === 'processing' || isCapturingStatus(status)
  })
}

/** A start that is set to this computer never becomes a cloud start by itself. */
async function findStartEngine(request: StartRequest): Promise<StartPlan | NotReady> {
  const [engine, language] = await Promise.all([request.engine ?? loadStartEngine(), settleLiveLanguage()])
  if (engine === 'cloud') return { engine, language }
  const decision = await decideLiveEngineNow(language)
  return decision.engine === 'local' ? { ...decision, language } : decision
}

function acceptStart(found: StartPlan | NotReady, { isUnattended, navigate }: StartRequest): StartPlan | null {
  if (found.engine === 'cloud') return confirmLiveLanguage(found.language) ? found : null
  if (found.engine === 'local') return found
  if (isUnattended) tellNotReady(navigate)
  else useStartScreenStore.setState({ notReady: found })
  return null
}

/** Sound goes to the cloud only when somebody is there to say so. */
function tellNotReady(navigate: StartRequest['navigate']): void {
  const { t } = getT(startWords)
  notify('warning', t('calendarAutoRecordNotReady'), {
    body: t('calendarAutoRecordNotReadyBody'),
    duration: Number.POSITIVE_INFINITY,
    action: { label: t('calendarAutoRecordOpenLocal'), onClick: () => navigate('/settings?section=offline') },
  })
}

function confirmLiveLanguage(code: string): boolean {
  const { t } = getT(startWords)
  const { canStartLive, name: language } = liveLanguageView(code, getLiveLanguages())
  if (!canStartLive)
    refuse({
      title: t('liveNotLiveYetTitle', { language }),
      body: t('liveNotLiveYetBody'),
      offer: 'local',
      canUpload: true,
    })
  return canStartLive
}

function refuse(problem: StartProblem): void {
  useStartScreenStore.setState({ problem })
}
