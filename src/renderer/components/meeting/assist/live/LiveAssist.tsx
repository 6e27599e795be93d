import type { NotesEditorHandle } from '@renderer/components/notes/contract'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import { getCoverageMapMode } from '@renderer/meeting/ai/coverage/mode'
import { resetForSession } from '@renderer/meeting/ai/local-ai-gate'
import { MIN_SUGGESTION_TURNS } from '@renderer/meeting/ai/suggestions-service'
import { isLiveMeetingStatus } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { Sparkles } from 'lucide-react'
import { useEffect } from 'react'
import { useHelpersAvailable } from '../use-helpers-available'
import { assistWords } from '../words'
import { CoverageMapRail } from './CoverageMapRail'
import { SuggestionList } from './SuggestionList'
import { useCoverageMap } from './use-coverage-map'
import { useSpeakerHints } from './use-speaker-hints'
import { useSuggestions } from './use-suggestions'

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
