import { whoAnswers } from '@renderer/lib/ai/who-answers'
import { useT } from '@renderer/lib/i18n'
import { LOCAL_LLM_BLOCKED_BY_RECORDING_REASON } from '@renderer/lib/local-mode/language-models'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { getDesktopSetting } from '@renderer/lib/settings'
import { NO_MODEL_INSTALLED } from '@renderer/meeting/ai/failure-reason'
import type { HelperProblem } from '@renderer/meeting/ai/helper-run'
import { runHelper } from '@renderer/meeting/ai/run-helper'
import { runOnDevice } from '@renderer/meeting/ai/run-on-device'
import { suggestNamesHelper } from '@shared/live-ai/suggest-names'
import { useEffect, useRef, useState } from 'react'
import { readerFrameWords } from './words'

/** As much of a long transcript as tells what it is about. */
const MAX_CONTEXT_CHARS = 12_000

interface SuggestNamesState {
  status: 'idle' | 'working' | 'ready' | 'failed'
  names: string[]
  error: string | null
  /** What failed can be mended in the settings for work on this computer. */
  lacksModel: boolean
}

export type SuggestedNames = SuggestNamesState & { isOpen: boolean; open(): void; close(): void; generate(): void }

const IDLE: SuggestNamesState = { status: 'idle', names: [], error: null, lacksModel: false }

const ERROR_TEXTS = {
  'no-model': 'readerNamesNoModel',
  paused: 'readerNamesPaused',
  'no-consent': 'readerNamesNoConsent',
} as const satisfies Partial<Record<HelperProblem, string>>

/** Asks for names when the person first opens them, and keeps them until the page is left. */
export function useSuggestNames(recording: OpenRecording): SuggestedNames {
  const { t } = useT(readerFrameWords)
  const [isOpen, setOpen] = useState(false)
  const [state, setState] = useState(IDLE)
  const running = useRef<AbortController>(null)
  useEffect(() => () => running.current?.abort(), [])

  async function generate() {
    running.current?.abort()
    const run = new AbortController()
    running.current = run
    setState({ ...IDLE, status: 'working' })
    const found = await findNames(recording, t('readerNamesConsentReason'), run.signal)
    if (run.signal.aborted) return
    if (Array.isArray(found)) return setState({ ...IDLE, status: 'ready', names: found })
    const text = found in ERROR_TEXTS ? ERROR_TEXTS[found as keyof typeof ERROR_TEXTS] : 'readerNamesFailed'
    setState({ ...IDLE, status: 'failed', error: t(text), lacksModel: found === 'no-model' })
  }

  return {
    ...state,
    isOpen,
    open() {
      setOpen(true)
      if (state.status === 'idle') void generate()
    },
    close: () => setOpen(false),
    generate: () => void generate(),
  }
}

async function findNames(
  { id, detail, title, kept }: OpenRecording,
  reason: string,
  signal: AbortSignal,
): Promise<string[] | HelperProblem> {
  const transcriptText = detail.summaryMarkdown?.trim() || detail.fullText.slice(0, MAX_CONTEXT_CHARS)
  const request = { transcriptText, title }
  const isPrivate = kept === 'local'
  const answerer = await whoAnswers({ model: getDesktopSetting('offline_default_ai_model'), isPrivate, reason })
  if (answerer.by === 'nobody') return answerer.why
  const options = { modelId: answerer.by === 'here' ? answerer.model : undefined, signal, cannotWait: true }

  // A meeting's own choice of cloud AI is not for this.
  if (isPrivate) {
    const local = await runOnDevice(suggestNamesHelper, request, options)
    return local.answer?.names ?? problemOf(local.error)
  }
  const outcome = await runHelper(suggestNamesHelper, request, { ...options, recording: { transcriptId: id } })
  return outcome.answer?.names ?? (outcome.path === 'none' ? outcome.problem : 'failed')
}

function problemOf(error: string | null | undefined): HelperProblem {
  if (error === NO_MODEL_INSTALLED) return 'no-model'
  return error === LOCAL_LLM_BLOCKED_BY_RECORDING_REASON ? 'paused' : 'failed'
}
