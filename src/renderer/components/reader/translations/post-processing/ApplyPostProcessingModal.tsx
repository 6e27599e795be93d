import { LanguageIcon } from '@renderer/components/language/LanguageFlag'
import { languageOptionLabel } from '@renderer/components/language/labels'
import { LANGUAGES, QWEN3_TARGET_LANGUAGES } from '@renderer/components/language/languages'
import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { Radio, RadioGroup } from '@renderer/components/ui/RadioGroup'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { commonWords, useT } from '@renderer/lib/i18n'
import { useSpokenLanguages } from '@renderer/lib/library/queries'
import { readyModelIds, useModelStates } from '@renderer/lib/local-mode/model-states'
import { LOCAL_MODE_SETTINGS } from '@renderer/lib/navigation/paths'
import { notify } from '@renderer/lib/notify'
import { cancelPostProcessing, enqueueBulk, usePostProcessingQueue } from '@renderer/lib/post-processing/queue'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { errorMessage } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import type { Qwen3Toggle } from '@shared/post-processing/toggles'
import { allIdsOf } from '@shared/recordings/copies'
import type { Seconds } from '@shared/time/durations'
import { type FormEvent, useEffect, useId, useRef, useState } from 'react'
import { Link } from 'react-router'
import { MediaProgress } from '../../media/MediaProgress'
import { Working } from '../../Working'
import { isSameLanguage } from '../language-tabs'
import { FORMAT_ACTIONS, type PostProcessingAction, PRIVACY_ACTIONS, TRANSLATE_ACTION, toggleAction } from './actions'
import { formatBulkEta, useBulkEstimate } from './bulk-estimate'
import { applyWords } from './words'

type OnProgress = (done: number, total: number) => void

interface Fetched {
  /** The transcripts that can be changed now. */
  done: string[]
  failed: string[]
}

interface ApplyPostProcessingModalProps {
  transcriptId: string
  /** What is here of it. */
  clientStagingId?: StagingId | null
  /** How the queue names the recording to the person. */
  displayName?: string
  /** For a transcript of which this computer has no lines. */
  transcriptText?: string
  /** In which it was spoken. A translation into it would have no tab. */
  sourceLanguage?: string | null
  /** Which text the actions change. A translation is only tidied up. */
  targetSection?: 'original' | 'translated'
  /** Of the translation to tidy up. */
  shownLanguage?: string | null
  isBulkMode?: boolean
  bulkTranscriptIds?: string[]
  bulkEtaSeconds?: Seconds
  /** Brings the words of those that this computer lacks, once the person has confirmed. */
  fetchBulkWords?(ids: string[], signal: AbortSignal, onProgress: OnProgress): Promise<Fetched>
  onClose(): void
}

/** Collects what the language model of this computer shall do with a transcript, and queues it. */
export function ApplyPostProcessingModal(props: ApplyPostProcessingModalProps) {
  const { t } = useT(applyWords)
  const { transcriptId, isBulkMode = false, bulkTranscriptIds = [], targetSection = 'original', onClose } = props
  const job = useOpenJob(isBulkMode ? [] : allIdsOf({ id: transcriptId, clientStagingId: props.clientStagingId }))
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('txPostTitle')}</DialogTitle>
          <DialogDescription>{t('txPostBody')}</DialogDescription>
          {isBulkMode && <p className="font-label">{t('txPostBulk', { count: bulkTranscriptIds.length })}</p>}
        </DialogHeader>
        {job ? (
          <OpenJob job={job} onClose={onClose} />
        ) : (
          // What was picked for one text does not fit the other.
          <ActionForm key={targetSection} {...props} />
        )}
      </DialogContent>
    </Dialog>
  )
}

type Job = ReturnType<typeof usePostProcessingQueue>['items'][number]

function useOpenJob(recordingIds: string[]): Job | undefined {
  const { items } = usePostProcessingQueue()
  return items.find((job) => recordingIds.includes(job.transcriptId) && ['pending', 'running'].includes(job.status))
}

function OpenJob({ job, onClose }: { job: Job; onClose(): void }) {
  const { t } = useT(applyWords)
  const common = useT(commonWords)
  const cancel = () => void cancelPostProcessing(job.queueItemId).catch(logFailure('[PostProcessing] not cancelled:'))
  return (
    <>
      <Working>
        {job.status === 'pending' ? t('txPostWaiting') : t('txPostRunning', { percent: Math.round(job.progressPct) })}
      </Working>
      <DialogFooter>
        <Button variant="ghost" onClick={cancel}>
          {t('txPostCancelJob')}
        </Button>
        <Button onClick={onClose}>{common.t('close')}</Button>
      </DialogFooter>
    </>
  )
}

function ActionForm({
  transcriptId,
  displayName,
  transcriptText = '',
  sourceLanguage = null,
  targetSection = 'original',
  shownLanguage,
  isBulkMode = false,
  bulkTranscriptIds = [],
  bulkEtaSeconds,
  fetchBulkWords,
  onClose,
}: ApplyPostProcessingModalProps) {
  const { t } = useT(applyWords)
  const common = useT(commonWords)
  const { states, loaded } = useModelStates()
  const hasModel = readyModelIds(states).some((id) => /^qwen3/i.test(id))
  const ofTranslated = targetSection === 'translated'
  const [selected, setSelected] = useState<Qwen3Toggle[]>(ofTranslated ? [] : ['translation'])
  const [language, setLanguage] = useState<string | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [fetchedPercent, setFetchedPercent] = useState<number | null>(null)
  const fetching = useRef<AbortController>(null)
  useEffect(() => () => fetching.current?.abort(), [])

  const translates = selected.includes('translation')
  // The original is never rewritten, so without a translation there is no text to change.
  const canTidy = ofTranslated || translates
  const targetLanguage = translates ? language : null
  const togglesJson = JSON.stringify({
    toggles: selected,
    options: { targetLanguage: (ofTranslated ? shownLanguage : language) ?? undefined, targetSection },
  })
  const languages = useSpokenLanguages()
  // A translation into it would have no tab.
  const bulkIds = bulkTranscriptIds.filter(
    (id) => !targetLanguage || !isSameLanguage(languages?.get(id) ?? '', targetLanguage),
  )
  const leftOut = bulkTranscriptIds.length - bulkIds.length
  const hasWork = !isBulkMode || bulkIds.length > 0
  const isReady = hasModel && hasWork && selected.length > 0 && (!translates || language !== null)
  const bulkJobs = { transcriptIds: bulkIds, togglesJson, targetLanguage }
  const estimate = useBulkEstimate(isBulkMode && hasWork && selected.length > 0 ? bulkJobs : null, bulkEtaSeconds)

  function toggle(action: Qwen3Toggle) {
    const next = toggleAction(selected, action)
    setSelected(ofTranslated || next.includes('translation') ? next : [])
  }

  /** Returns the transcripts whose words are here by then, or null when the dialog was closed before. */
  async function readyForBulk(): Promise<string[] | null> {
    if (!fetchBulkWords) return bulkIds
    const controller = new AbortController()
    fetching.current = controller
    setFetchedPercent(0)
    const onProgress: OnProgress = (done, total) => setFetchedPercent(Math.round((100 * done) / total))
    const { done, failed } = await fetchBulkWords(bulkIds, controller.signal, onProgress)
    if (controller.signal.aborted) return null
    setFetchedPercent(null)
    const missing = t('v2LibraryBulkDownloadSomeFailed', { count: failed.length })
    if (done.length === 0) throw new Error(missing)
    if (failed.length > 0) notify('error', missing)
    return done
  }

  const [queue, isQueueing] = useBusyAction(async () => {
    setError(null)
    try {
      if (isBulkMode) {
        const transcriptIds = await readyForBulk()
        if (!transcriptIds) return
        await enqueueBulk({ ...bulkJobs, transcriptIds })
      } else {
        const reply = await desktop.postProcessing.enqueue({
          transcriptId,
          userId: getCurrentUserId() ?? '',
          togglesJson,
          sourceText: transcriptText,
          targetLanguage,
          displayName: displayName ?? null,
        })
        if ('error' in reply) throw new Error(`${t('txPostFailed')} (${reply.code}): ${reply.error}`)
      }
      onClose()
    } catch (failure) {
      console.error('[PostProcessing] nothing was queued:', failure)
      setError(errorMessage(failure))
    }
  })

  function onSubmit(event: FormEvent) {
    event.preventDefault()
    if (isReady) void queue()
  }

  const row = (action: PostProcessingAction, isDisabled: boolean, label?: string) => (
    <ActionRow
      key={action.toggle}
      action={action}
      label={label}
      isChecked={selected.includes(action.toggle)}
      isDisabled={isDisabled || isQueueing}
      onToggle={() => toggle(action.toggle)}
    />
  )
  return (
    <form onSubmit={onSubmit} className="contents">
      <fieldset className="flex flex-col gap-3">
        {row(TRANSLATE_ACTION, ofTranslated, ofTranslated ? t('txPostTranslateUnavailable') : undefined)}
        {translates && (
          <LanguageRows source={sourceLanguage} value={language} onChange={setLanguage} disabled={isQueueing} />
        )}
        {leftOut > 0 && <p className="text-small text-tx2">{t('txPostSpokenInIt', { count: leftOut })}</p>}
      </fieldset>
      {!canTidy && <p className="text-small text-tx3">{t('txPostNeedsTranslation')}</p>}
      <ActionGroup title={t('txPostFormat')}>{FORMAT_ACTIONS.map((action) => row(action, !canTidy))}</ActionGroup>
      <ActionGroup title={t('txPostPrivacy')}>{PRIVACY_ACTIONS.map((action) => row(action, !canTidy))}</ActionGroup>
      {loaded && !hasModel && (
        <p className="flex flex-wrap items-baseline gap-x-3 text-tx2">
          {t('txPostNoModel')}
          <Button asChild variant="link">
            <Link to={LOCAL_MODE_SETTINGS}>{t('txPostOpenSettings')}</Link>
          </Button>
        </p>
      )}
      {estimate.state !== 'idle' && (
        <p className="text-small text-tx2">
          {estimate.state === 'value'
            ? t('txPostEta', { time: formatBulkEta(estimate.seconds, t) })
            : t(estimate.state === 'loading' ? 'txPostEtaLoading' : 'txPostEtaUnknown')}
        </p>
      )}
      {/* In a low window, the list is longer than the dialog. */}
      <div className="sticky -bottom-5.5 -mb-5.5 flex flex-col gap-3 bg-pop pt-2 pb-5.5">
        {fetchedPercent !== null && <MediaProgress label={t('v2LibraryBulkCollecting')} percent={fetchedPercent} />}
        {error && (
          <p role="alert" className="text-bad">
            {error}
          </p>
        )}
        <DialogFooter>
          <Button variant="ghost" onClick={onClose}>
            {common.t('cancel')}
          </Button>
          <Button type="submit" variant="main" disabled={!isReady} loading={isQueueing}>
            {t('txPostQueue', { count: selected.length })}
          </Button>
        </DialogFooter>
      </div>
    </form>
  )
}

function ActionGroup({ title, children }: { title: string; children: React.ReactNode }) {
  return (
    <fieldset className="flex flex-col gap-3">
      <legend className="mb-2 font-label text-small text-tx2">{title}</legend>
      {children}
    </fieldset>
  )
}

interface ActionRowProps {
  action: PostProcessingAction
  /** In place of its own name, for screen readers. */
  label: string | undefined
  isChecked: boolean
  isDisabled: boolean
  onToggle(): void
}

function ActionRow({ action, label, isChecked, isDisabled, onToggle }: ActionRowProps) {
  const { t } = useT(applyWords)
  const hintId = useId()
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is inside
    <label className="flex items-start gap-2.5 has-disabled:text-tx3">
      <Checkbox
        aria-label={label ?? t(action.label)}
        aria-describedby={hintId}
        checked={isChecked}
        disabled={isDisabled}
        className="mt-px"
        onCheckedChange={onToggle}
      />
      <span className="flex flex-col">
        {t(action.label)}
        <span id={hintId} className="text-small text-tx3">
          {t(action.hint)}
        </span>
      </span>
    </label>
  )
}

const PINNED_LANGUAGES = ['en', 'en_uk', 'en_au', 'es', 'fr', 'de', 'it', 'ja', 'zh']

interface LanguageRowsProps {
  /** Left out. */
  source: string | null
  value: string | null
  onChange(language: string): void
  disabled: boolean
}

/** The languages that most people want first, and all of them on request. */
function LanguageRows({ source, value, onChange, disabled }: LanguageRowsProps) {
  const { t } = useT(applyWords)
  const [isExpanded, setExpanded] = useState(false)
  const labelOf = (code: string) => LANGUAGES.find((option) => option.value === code)?.label ?? code
  const pinned = PINNED_LANGUAGES.map((code) => ({ value: code, label: labelOf(code) }))
  const others = QWEN3_TARGET_LANGUAGES.filter((option) => !PINNED_LANGUAGES.includes(option.value))
  const shown = [...pinned, ...(isExpanded ? others : [])].filter(
    (option) => !source || !isSameLanguage(source, option.value),
  )
  return (
    <div className="flex flex-col items-start gap-2">
      <p className="text-small text-tx2">{t('txPostPickLanguage')}</p>
      <RadioGroup
        aria-label={t('txPostPickLanguage')}
        value={value ?? ''}
        onValueChange={onChange}
        disabled={disabled}
        className="grid w-full grid-cols-[repeat(auto-fill,minmax(8.5rem,1fr))] gap-x-3 gap-y-1"
      >
        {shown.map((option) => {
          const language = languageOptionLabel(option)
          return (
            // biome-ignore lint/a11y/noLabelWithoutControl: the radio button is inside
            <label key={option.value} className="flex min-h-7 min-w-0 items-center gap-2">
              <Radio value={option.value} aria-label={t('txPostTranslateToLanguage', { language })} />
              <LanguageIcon value={option.value} />
              <span className="truncate">{language}</span>
            </label>
          )
        })}
      </RadioGroup>
      <Button variant="link" aria-expanded={isExpanded} onClick={() => setExpanded(!isExpanded)}>
        {t(isExpanded ? 'txPostHideLanguages' : 'txPostMoreLanguages')}
      </Button>
    </div>
  )
}
