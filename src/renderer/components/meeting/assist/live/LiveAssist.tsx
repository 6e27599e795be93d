import type { NotesEditorHandle } from '@renderer/components/notes/contract'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import { getCoverageMapMode } from '@renderer/meeting/ai/coverage/mode'
import { resetForSession } from '@renderer/meeting/ai/local-ai-gate'
import { applySpeakerHints, areSpeakerHintsDue } from '@renderer/meeting/ai/speaker-hints'
import { MIN_SUGGESTION_TURNS } from '@renderer/meeting/ai/suggestions-service'
import { isLiveMeetingStatus } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { SECOND } from '@shared/time/durations'
import { CircleHelp, PenLine, Sparkles, SquareCheck, X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { HelperProblemText } from '../HelperProblemText'
import { useHelpersAvailable } from '../use-helpers-available'
import { assistWords } from '../words'
import { CoverageMapRail } from './CoverageMapRail'
import { useCoverageMap } from './use-coverage-map'
import { type Suggestions, useSuggestions } from './use-suggestions'

/** The AI helpers of a running meeting, under its notes. Nothing is drawn when no AI may be asked. */
export function LiveAssist({ editor, className }: { editor: NotesEditorHandle | null; className?: string }) {
  const sessionId = useMeetingStore((meeting) => meeting.meetingSessionId)
  const isLive = useMeetingStore((meeting) => isLiveMeetingStatus(meeting.status))
  const isAvailable = useHelpersAvailable()
  const isReady = editor !== null && isLive && isAvailable

  useEffect(() => resetForSession(sessionId), [sessionId])
  useEffect(() => {
    const state = `mode=${getCoverageMapMode()} sessionId=${sessionId} live=${isLive} ai=${isAvailable}`
    console.info(`[CoverageMap] Polling effect: editorInstance=${editor !== null} service=${isReady} ${state}`)
    if (!isReady) console.info('[CoverageMap] Polling skipped: prerequisites not ready or not live')
  }, [editor, sessionId, isLive, isAvailable, isReady])

  return isReady && <Helpers key={sessionId} editor={editor} className={className} />
}

function Helpers({ editor, className }: { editor: NotesEditorHandle; className?: string }) {
  const { t } = useT(assistWords)
  const hasEnoughTurns = useMeetingStore((meeting) => meeting.transcriptTurns.length >= MIN_SUGGESTION_TURNS)
  const coverage = useCoverageMap(editor)
  const suggestions = useSuggestions(editor)
  useSpeakerHints()

  // While on-device AI waits for the end of the recording, the topics say so.
  const suggestButton = hasEnoughTurns && coverage.problem !== 'paused' && (
    <Button variant="ghost" size="sm" loading={suggestions.isAsking} onClick={() => suggestions.ask()}>
      <Sparkles className="size-3.5 text-ai" />
      {t('meetingSuggest')}
    </Button>
  )
  return (
    <div className={cn('shrink-0', className)}>
      <CoverageMapRail coverage={coverage} actions={suggestButton} />
      <SuggestionList suggestions={suggestions} />
    </div>
  )
}

const KINDS = {
  note: { Icon: PenLine, name: 'meetingSuggestionNote' },
  question: { Icon: CircleHelp, name: 'meetingSuggestionQuestion' },
  action: { Icon: SquareCheck, name: 'meetingSuggestionAction' },
} as const

function SuggestionList({ suggestions: { list, problem, accept, dismiss } }: { suggestions: Suggestions }) {
  const { t } = useT(assistWords)
  return (
    <section aria-label={t('meetingSuggestions')} aria-live="polite">
      {(list.length > 0 || problem) && (
        <div className="mt-1.5 flex items-start gap-1 rounded-row bg-aibg p-1">
          <div className="min-w-0 flex-1 text-small">
            {problem && (
              <p className="px-2 py-1 text-tx2">
                <HelperProblemText problem={problem} />
              </p>
            )}
            {list.map((suggestion) => {
              const { Icon, name } = KINDS[suggestion.kind]
              return (
                <button
                  key={`${suggestion.label}\n${suggestion.text}`}
                  type="button"
                  title={`${t('meetingSuggestionAdd')}\n${suggestion.text}`}
                  className="flex w-full gap-2 rounded-chip px-2 py-1 text-start hover:bg-hover"
                  onClick={() => accept(suggestion)}
                >
                  <Icon role="img" aria-label={t(name)} className="mt-0.75 size-3.5 text-aitx" />
                  <span dir="auto" className="wrap-anywhere line-clamp-2 text-tx2">
                    <span className="me-1 font-label text-tx">{suggestion.label}</span> {suggestion.text}
                  </span>
                </button>
              )
            })}
          </div>
          <IconButton size="sm" label={t('meetingSuggestionsDismiss')} onClick={dismiss}>
            <X className="size-3.5" />
          </IconButton>
        </div>
      )}
    </section>
  )
}

const CHECK_EVERY_MS = 5 * SECOND

/** Asks once, when enough has been said. Without an answer it asks again after the next Pause or Resume. */
function useSpeakerHints(): void {
  const status = useMeetingStore((meeting) => meeting.status)
  const hasAttendees = useMeetingStore((meeting) => meeting.attendees.length > 0)
  const hasFired = useRef(false)
  const request = useRef<AbortController>(null)
  useEffect(() => () => request.current?.abort(), [])

  useEffect(() => {
    if (hasFired.current || !isLiveMeetingStatus(status) || !hasAttendees) return
    const timer = setInterval(async () => {
      if (!areSpeakerHintsDue()) return
      clearInterval(timer)
      hasFired.current = true
      request.current = new AbortController()
      hasFired.current = await applySpeakerHints(request.current.signal)
    }, CHECK_EVERY_MS)
    return () => clearInterval(timer)
  }, [status, hasAttendees])
}
