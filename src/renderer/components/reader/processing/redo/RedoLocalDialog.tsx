import type { RedoBackupKind } from '@bridge/namespaces/offline/redo'
import { LanguageSelect } from '@renderer/components/language/LanguageSelect'
import { TemplatePicker } from '@renderer/components/notes/templates/TemplatePicker'
import { useCachedTemplate } from '@renderer/components/notes/templates/use-blueprints'
import { templateWords } from '@renderer/components/notes/templates/words'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { Input } from '@renderer/components/ui/Input'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useT } from '@renderer/lib/i18n'
import { readyModelIds, useModelStates } from '@renderer/lib/local-mode/model-states'
import { useFileSttModel } from '@renderer/lib/local-mode/speech-model'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { MeetingTemplate } from '@shared/cloud/templates'
import { isGeneralSpeechModelId } from '@shared/models/speech-models'
import { type ReactNode, useId, useState } from 'react'
import { FormDialog } from '../../FormDialog'
import { useRecordingNotes } from '../../notes/use-recording-notes'
import { readerProcessingWords } from '../words'
import type { RedoRequest } from './use-redo'

const SPEAKERS_MAX = 20

const TEXTS = {
  firstSummary: ['redoSummaryFirstTitle', 'redoSummaryFirstBody'],
  summary: ['redoSummaryTitle', 'redoSummaryBody'],
  speakers: ['redoSpeakersTitle', 'redoSpeakersBody'],
  transcript: ['redoTranscriptTitle', 'redoTranscriptBody'],
} as const

interface RedoLocalDialogProps {
  recording: OpenRecording
  mode: RedoBackupKind
  onClose(): void
  /** Returns why it was refused. */
  onStart(request: RedoRequest): Promise<string | null>
}

export function RedoLocalDialog({ recording, mode, onClose, onStart }: RedoLocalDialogProps) {
  const { t } = useT(readerProcessingWords)
  const [template, setTemplate] = useState<MeetingTemplate | null>()
  const [speakerCount, setSpeakerCount] = useState('')
  const [language, setLanguage] = useState('')
  const [isAccurate, setAccurate] = useState(false)
  const [keepsNames, setKeepsNames] = useState(true)
  const [refused, setRefused] = useState<string | null>(null)
  const hasAccurateModel = useHasAccurateModel()
  const hasNames = recording.detail.speakers.some(({ displayName }) => displayName)
  const isFirstSummary = mode === 'summary' && !recording.detail.summaryMarkdown
  const [title, body] = TEXTS[isFirstSummary ? 'firstSummary' : mode]

  const [start, isStarting] = useBusyAction(async () => {
    const reason = await onStart({
      mode,
      templateId: template === undefined ? undefined : (template?.id ?? null),
      numSpeakers: mode === 'speakers' && speakerCount ? Number(speakerCount) : null,
      language,
      accurate: mode === 'transcript' && isAccurate && hasAccurateModel,
      keepNames: !hasNames || keepsNames,
    })
    if (reason) setRefused(reason)
    else onClose()
  })

  return (
    <FormDialog
      title={t(title)}
      body={t(body)}
      error={refused}
      action={t('redoStart')}
      isWorking={isStarting}
      onSubmit={() => void start()}
      onCancel={onClose}
    >
      {mode === 'summary' && <TemplateRow recording={recording} picked={template} onPick={setTemplate} />}
      {mode === 'speakers' && <SpeakerCount value={speakerCount} onChange={setSpeakerCount} />}
      {mode === 'transcript' && (
        <Row label={t('redoTranscriptLanguage')}>
          <LanguageSelect
            aria-label={t('redoTranscriptLanguage')}
            value={language}
            onChange={setLanguage}
            className="w-60"
          />
        </Row>
      )}
      {mode === 'transcript' && hasAccurateModel && (
        <Choice label={t('redoTranscriptAccurate')} isChecked={isAccurate} onChange={setAccurate} />
      )}
      {mode !== 'summary' && hasNames && (
        <Choice label={t('redoKeepNames')} isChecked={keepsNames} onChange={setKeepsNames} />
      )}
    </FormDialog>
  )
}

interface TemplateRowProps {
  recording: OpenRecording
  picked: MeetingTemplate | null | undefined
  onPick(template: MeetingTemplate | null): void
}

/** Until another one is picked, the recording keeps its template. */
function TemplateRow({ recording, picked, onPick }: TemplateRowProps) {
  const { t } = useT(readerProcessingWords)
  const templates = useT(templateWords)
  const stored = useCachedTemplate(useRecordingNotes(recording).notes?.templateId ?? null)
  return (
    <Row label={t('redoSummaryTemplate')}>
      <TemplatePicker
        selected={picked === undefined ? stored : picked}
        onSelect={onPick}
        placeholder={templates.t('mtgTemplateNone')}
      />
    </Row>
  )
}

function SpeakerCount({ value, onChange }: { value: string; onChange(value: string): void }) {
  const { t } = useT(readerProcessingWords)
  const hintId = useId()
  return (
    <div>
      <Row label={t('redoSpeakersCount')}>
        <Input
          type="number"
          min={1}
          max={SPEAKERS_MAX}
          aria-label={t('redoSpeakersCount')}
          aria-describedby={hintId}
          placeholder={t('redoSpeakersAutomatic')}
          value={value}
          className="w-32"
          onChange={({ target }) => onChange(target.value)}
        />
      </Row>
      <p id={hintId} className="mt-1 text-small text-tx3">
        {t('redoSpeakersCountHint')}
      </p>
    </div>
  )
}

function Row({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
      {label}
      {children}
    </div>
  )
}

function Choice({ label, isChecked, onChange }: { label: string; isChecked: boolean; onChange(on: boolean): void }) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is a control
    <label className="flex items-start gap-2.5">
      <Checkbox checked={isChecked} className="mt-px" onCheckedChange={(on) => onChange(on === true)} />
      {label}
    </label>
  )
}

/** The ready models come smallest first, and a larger one hears better. */
function useHasAccurateModel(): boolean {
  const usual = useFileSttModel()
  const best = readyModelIds(useModelStates().states).filter(isGeneralSpeechModelId).at(-1)
  return best !== undefined && best !== usual
}
