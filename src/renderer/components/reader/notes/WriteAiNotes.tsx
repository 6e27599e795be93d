import { MarkdownText } from '@renderer/components/markdown/MarkdownText'
import { EnhancedNotesEditor } from '@renderer/components/notes/editors'
import { TemplatePicker } from '@renderer/components/notes/templates/TemplatePicker'
import { useCachedTemplate } from '@renderer/components/notes/templates/use-blueprints'
import { TranscriptModelSelector } from '@renderer/components/transcript/TranscriptModelSelector'
import { Button } from '@renderer/components/ui/Button'
import { formatDate } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import { LOCAL_MODE_SETTINGS } from '@renderer/lib/navigation/paths'
import { notify } from '@renderer/lib/notify'
import { joinLine } from '@renderer/lib/progress/progress-line'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { MeetingTemplate } from '@shared/cloud/templates'
import { hasOwnNotes } from '@shared/notes/own-notes'
import { withoutThoughts } from '@shared/summary/answer-text'
import { SECOND } from '@shared/time/durations'
import { Sparkles } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { summaryWords } from '../summary/words'
import { Working } from '../Working'
import { fillInNotes, forgetNotesRun, type NotesChoice, type NotesRun, useNotesRun } from './ai-notes-runs'
import { NotesProblem } from './NotesStatus'
import { type RecordingNotes, saveEnhanced } from './use-recording-notes'
import { readerNotesWords } from './words'

interface WriteAiNotesProps {
  recording: OpenRecording
  notes: RecordingNotes
  onWrite(choice: NotesChoice): void
  onFilledIn(): void
}

/** Under the notes: how the AI notes came about, and the ways to have them written. */
export function WriteAiNotes({ recording, notes, onWrite, onFilledIn }: WriteAiNotesProps) {
  const { t } = useT(readerNotesWords)
  const run = useNotesRun(recording)
  const stored = useCachedTemplate(notes.templateId)
  const [picked, pick] = useState<MeetingTemplate | null>()
  const template = picked === undefined ? stored : picked
  const hasEnhanced = notes.enhanced.trim() !== ''

  const [model, setModel] = useState<string | null>(null)
  const write = () => onWrite({ templateId: template?.id ?? null, model })
  const fillIn = () => void fillInNotes(recording)

  if (run?.isRunning) return <Running run={run} />
  if (run?.filledIn) return <FilledIn recording={recording} filledIn={run.filledIn} onUsed={onFilledIn} />
  return (
    <div className="flex flex-col gap-3">
      {run?.needsModel && <NoModel text={run.failure ?? ''} />}
      {run?.failure && !run.needsModel && (
        <NotesProblem text={run.failure} onRetry={run.task === 'write' ? write : fillIn} />
      )}
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1.5">
        {hasEnhanced && <Origin notes={notes} template={stored} run={run} />}
        <Button variant={hasEnhanced ? 'ghost' : 'ai'} size="sm" onClick={write}>
          {!hasEnhanced && <Sparkles className="size-3.5" />}
          {t(hasEnhanced ? 'txNotesWriteAgain' : 'txNotesWrite')}
        </Button>
        <TemplatePicker selected={template ?? null} onSelect={pick} />
        {recording.kept === 'cloud' && <TranscriptModelSelector selectedModel={model} onSelect={setModel} />}
        {recording.savesTo === 'cloud' && hasOwnNotes(notes.own) && (
          <Button variant="ghost" size="sm" onClick={fillIn}>
            {t('txNotesFillIn')}
          </Button>
        )}
      </div>
    </div>
  )
}

function NoModel({ text }: { text: string }) {
  const { t } = useT(summaryWords)
  return (
    <p role="status" className="flex flex-wrap items-baseline gap-x-3 text-tx2">
      {text}
      <Button asChild variant="link">
        <Link to={LOCAL_MODE_SETTINGS}>{t('readerOpenLocalMode')}</Link>
      </Button>
    </p>
  )
}

interface OriginProps {
  notes: RecordingNotes
  template: MeetingTemplate | null
  run: NotesRun | undefined
}

function Origin({ notes: { enhancedAt }, template, run }: OriginProps) {
  const { t, locale, number } = useT(readerNotesWords)
  const line = joinLine(
    run?.elapsedMs !== undefined && t('txNotesWrittenIn', { seconds: number(Math.ceil(run.elapsedMs / SECOND)) }),
    !run?.elapsedMs && enhancedAt && t('txNotesWrittenAt', { time: formatDate(enhancedAt, 'full', locale) }),
    template && t('txNotesWrittenWith', { template: template.name }),
  )
  return (
    line && (
      <p className="flex items-center gap-2 text-small text-tx3">
        <Sparkles aria-hidden className="size-3.5 text-ai" />
        {line}
      </p>
    )
  )
}

function Running({ run: { text, stop } }: { run: NotesRun }) {
  const { t } = useT(readerNotesWords)
  const written = withoutThoughts(text).trim()
  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <Working>{t('readerNotesWriting')}</Working>
        {stop && (
          <Button variant="link" onClick={stop}>
            {t('txNotesStop')}
          </Button>
        )}
      </div>
      {written && <MarkdownText text={written} className="rounded-row bg-aibg p-4 text-tx2" />}
    </div>
  )
}

interface FilledInProps {
  recording: OpenRecording
  filledIn: NonNullable<NotesRun['filledIn']>
  onUsed(): void
}

/** The present AI notes stay above it until the person has chosen. */
function FilledIn({ recording, filledIn: { markdown, trimmedAt }, onUsed }: FilledInProps) {
  const { t } = useT(readerNotesWords)
  async function use() {
    const saved = saveEnhanced(recording.id, markdown, { trimmedAt })
    forgetNotesRun(recording)
    onUsed()
    await saved.catch((error: unknown) => {
      console.warn('[MeetingNotesTab] the filled-in notes were not saved:', error)
      notify('error', t('txNotesSaveFailed'))
    })
  }
  return (
    <section
      aria-label={t('txNotesFillIn')}
      className="flex flex-col gap-3 rounded-card border border-ailine border-dashed p-5"
    >
      <div className="flex flex-wrap items-center gap-2">
        <p className="min-w-60 flex-1 text-pretty text-tx2">{t('txNotesFilledIn')}</p>
        <Button variant="ghost" size="sm" onClick={() => forgetNotesRun(recording)}>
          {t('txNotesKeepPresent')}
        </Button>
        <Button variant="ai" size="sm" onClick={use}>
          {t('txNotesUseFilledIn')}
        </Button>
      </div>
      <EnhancedNotesEditor readOnly content={markdown} label={t('txNotesFillIn')} />
    </section>
  )
}
