/*
 * Shows a recording as it would be exported, lets the person pick format, sections and time marks,
 * and then saves a file or copies an e-mail recap. Choices holds the state: the stored preferences
 * are read when it mounts, and a change goes to state and storage together. From them it derives
 * the format in effect, the sections on offer and the options, which go to both the preview and
 * the save. The content arrives in two steps from useExportContent: a base that is enough to show,
 * then an addition that anything built on this computer must wait for.
 */
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { Select, SelectContent, SelectItem, SelectTrigger } from '@renderer/components/ui/Select'
import { Sheet, SheetContent, SheetDescription, SheetTitle } from '@renderer/components/ui/Sheet'
import { Spinner } from '@renderer/components/ui/Spinner'
import { buildExportContentFromDetail, readMoreForExport, withMoreContent } from '@renderer/lib/export/content'
import { copyRecapForEmail } from '@renderer/lib/export/email-recap'
import {
  type ExportPreferences,
  readPrefs,
  SHEET_FORMATS,
  type SheetFormat,
  toExportOptions,
  writePrefs,
} from '@renderer/lib/export/preferences'
import { formatShortName, saveExport } from '@renderer/lib/export/save'
import { useT } from '@renderer/lib/i18n'
import { useTranscript } from '@renderer/lib/library/detail'
import type { TranscriptContentForExport } from '@shared/export/content'
import { hasSection } from '@shared/export/document'
import {
  EXPORT_SECTIONS,
  type ExportSection,
  TIMESTAMP_INTERVALS,
  type TimestampInterval,
} from '@shared/export/options'
import { copiesOf } from '@shared/recordings/copies'
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { canHold, FORMAT_META, hasSections, INTERVAL_LABELS, showsTimes } from './formats'
import { ExportPreview } from './preview/ExportPreview'
import { SectionList } from './SectionList'
import { exportSheetWords } from './words'

/** `hasTopics` and the like: whether the recording has that section, for a caller who knows it better. */
type SectionFlags = { [Section in ExportSection as `has${Capitalize<Section>}`]?: boolean }

interface ExportPreviewSheetProps extends SectionFlags {
  open: boolean
  onOpenChange(open: boolean): void
  transcriptId: string
  /**
   * Heads the sheet, is passed on as the name for the save, and serves as the document's title
   * when title is absent or blank.
   */
  transcriptName: string
  /** The title of the document, when it is not the recording's name. */
  title?: string
  /** Without it the sheet reads the recording itself. */
  content?: TranscriptContentForExport
}

/** Saves a recording as a document, or copies its recap, and shows the result before. */
export function ExportPreviewSheet({ open, onOpenChange, ...recording }: ExportPreviewSheetProps) {
  const { t } = useT(exportSheetWords)
  return (
    <Sheet open={open} onOpenChange={onOpenChange}>
      <SheetContent className="w-270 gap-0 overflow-hidden p-0">
        <header className="flex flex-col gap-1 ps-6.5 pe-14 pt-6 pb-4">
          <SheetTitle>{t('exportTitle')}</SheetTitle>
          <SheetDescription className="flex">
            <bdi className="truncate">{recording.transcriptName}</bdi>
          </SheetDescription>
        </header>
        <Choices {...recording} onDone={() => onOpenChange(false)} />
      </SheetContent>
    </Sheet>
  )
}

/**
 * The outer sheet keeps open and onOpenChange for itself. Once Choices has picked its named props,
 * what is left in the rest object are the has… flags.
 */
type ChoicesProps = Omit<ExportPreviewSheetProps, 'open' | 'onOpenChange'> & { onDone(): void }

/** Mounted with each opening, so that it starts from what was chosen last. */
function Choices({ transcriptId, transcriptName, title, content: given, onDone, ...flags }: ChoicesProps) {
  const { t } = useT(exportSheetWords)
  // readPrefs is passed and not called, so that React runs it for the initial state and not again
  // on later renders.
  const [preferences, setPreferences] = useState(readPrefs)
  const [isSaving, setSaving] = useState(false)
  // A non-null onlyHere is taken to mean that the cloud has no copy. That rules out PowerPoint and
  // makes the file be built here.
  const isLocal = copiesOf({ id: transcriptId }).onlyHere !== null
  // The fallback is not written to the preferences: a stored pptx shows as pdf for a local
  // recording, and a cloud recording opened afterwards still starts with pptx unless another
  // format was picked.
  const format = isLocal && preferences.format === 'pptx' ? 'pdf' : preferences.format
  // The recap is put together on this computer even for a cloud recording, so it too needs the
  // added content with its summary.
  const isBuiltHere = isLocal || format === 'email'
  const { content, isComplete, hasFailed } = useExportContent(transcriptId, transcriptName, given, isBuiltHere)
  // First what the recording has, then what the format can carry. The list is empty until content
  // arrives, which makes isEmpty true for that time, so the preview below has to test content
  // before isEmpty.
  const offered = content ? offeredSections(content, flags).filter((section) => canHold(format, section)) : []
  // The stored ticks may cover sections that this recording lacks, so the callback tells which are
  // on offer. The title uses || after trimming, so that a title of blanks also gives way to the
  // recording's name.
  const options = {
    // Subtitles are made of nothing but the transcript.
    ...(hasSections(format) ? toExportOptions(preferences, (section) => offered.includes(section)) : {}),
    title: title?.trim() || transcriptName,
  }
  // Ticks count only where the format has sections. With nothing ticked a PDF is empty, while SRT
  // ignores the ticks and needs just one offered section.
  const isEmpty = hasSections(format) ? !offered.some((section) => preferences.enabled[section]) : offered.length === 0

  // The merge is shallow: whoever changes one tick must pass the whole enabled record, as
  // SectionList does, or the other ticks are lost.
  function change(changes: Partial<ExportPreferences>): void {
    const next = { ...preferences, ...changes }
    setPreferences(next)
    writePrefs(next)
  }

  async function run(): Promise<void> {
    // The button is disabled without content, but the type still allows null, and the calls below
    // need it narrowed.
    if (!content) return
    setSaving(true)
    // Both branches come down to one answer, whether it was done. A save that ends in anything but
    // 'saved' leaves the sheet open with its choices.
    const isDone =
      format === 'email'
        ? await copyRecapForEmail(content)
        : (await saveExport({ transcriptId, name: transcriptName, format, options, localContent: content })) === 'saved'
    setSaving(false)
    if (isDone) onDone()
  }

  // The preview tests failure, then missing content, then an empty choice, in that order. The
  // button also waits for isComplete when the result is built here; for a file from the cloud the
  // base content is enough to enable it.
  return (
    <div className="@container/sheet flex min-h-0 flex-1 flex-col">
      <div className="flex min-h-0 flex-1 @min-[50rem]/sheet:flex-row flex-col @min-[50rem]/sheet:overflow-hidden overflow-y-auto">
        <div className="@container/controls flex @min-[50rem]/sheet:w-76 shrink-0 flex-col gap-6 @min-[50rem]/sheet:overflow-y-auto px-3.5 pb-5 [&_h3]:px-3">
          <FormatList chosen={format} isLocal={isLocal} onChoose={(chosen) => change({ format: chosen })} />
          {hasSections(format) && <SectionList preferences={preferences} offered={offered} onChange={change} />}
          {showsTimes(format) && (
            <Times chosen={preferences.timestamps} onChoose={(timestamps) => change({ timestamps })} />
          )}
        </div>
        <section
          aria-label={t('exportPreview')}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and takes the focus so that the keys can
          tabIndex={0}
          className="flex min-h-80 flex-1 flex-col @min-[50rem]/sheet:overflow-y-auto bg-bg p-6 -outline-offset-2!"
        >
          {hasFailed ? (
            <p className="m-auto text-tx2">{t('exportContentFailed')}</p>
          ) : !content ? (
            <Spinner className="m-auto size-5 text-tx3" />
          ) : isEmpty ? (
            <p className="m-auto max-w-80 text-center text-tx2">{t('exportPreviewEmpty')}</p>
          ) : (
            <ExportPreview
              transcriptId={transcriptId}
              isLocal={isLocal}
              format={format}
              content={content}
              options={options}
            />
          )}
        </section>
      </div>
      {/* At the start, because a message about the save appears over the end. */}
      <footer className="flex border-t px-6.5 py-4">
        <Button
          variant="main"
          loading={isSaving}
          disabled={!content || isEmpty || (isBuiltHere && !isComplete)}
          onClick={run}
        >
          {format === 'email' ? t('exportCopyEmail') : t('exportSave', { format: formatShortName(format) })}
        </Button>
      </footer>
    </div>
  )
}

/**
 * The select hands back a plain string. The cast holds because the items are made from
 * TIMESTAMP_INTERVALS and nothing else.
 */
function Times({ chosen, onChoose }: { chosen: TimestampInterval; onChoose(interval: TimestampInterval): void }) {
  const { t } = useT(exportSheetWords)
  return (
    <section className="flex flex-col gap-2">
      <h3 id="export-times" className="font-label text-small text-tx2">
        {t('exportTimes')}
      </h3>
      <Select value={chosen} onValueChange={(interval) => onChoose(interval as TimestampInterval)}>
        <SelectTrigger aria-labelledby="export-times" className="mx-3 w-auto" />
        <SelectContent>
          {TIMESTAMP_INTERVALS.map((interval) => (
            <SelectItem key={interval} value={interval}>
              {t(INTERVAL_LABELS[interval])}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </section>
  )
}

/**
 * A flag from the caller wins even when it is false, which is why this uses ?? and not ||:
 * hasTopics={false} hides the topics although the content lists some. An undefined flag leaves the
 * decision to the content.
 */
function offeredSections(content: TranscriptContentForExport, flags: SectionFlags): ExportSection[] {
  // Builds the key as SectionFlags does in its type: 'topics' becomes 'hasTopics'. String methods
  // return a plain string, hence the cast.
  const flagOf = (section: ExportSection) =>
    flags[`has${section.charAt(0).toUpperCase()}${section.slice(1)}` as keyof SectionFlags]
  return EXPORT_SECTIONS.filter((section) => flagOf(section) ?? hasSection(section, content))
}

interface FormatListProps {
  chosen: SheetFormat
  isLocal: boolean
  onChoose(format: SheetFormat): void
}

/**
 * A local recording still sees PowerPoint in the list, but disabled and with the reason in place
 * of its description.
 */
function FormatList({ chosen, isLocal, onChoose }: FormatListProps) {
  const { t } = useT(exportSheetWords)
  return (
    <section className="flex flex-col gap-2">
      <h3 className="font-label text-small text-tx2">{t('exportFormat')}</h3>
      <div className="grid @min-[30rem]/controls:grid-cols-3 grid-cols-1 gap-0.5">
        {SHEET_FORMATS.map((format) => {
          // Renamed with a capital, because JSX takes a lower-case tag for an HTML element.
          const { icon: Icon, name, about } = FORMAT_META[format]
          const isMissing = isLocal && format === 'pptx'
          return (
            <button
              key={format}
              type="button"
              aria-pressed={format === chosen}
              title={isMissing ? t('exportOnlyCloud') : undefined}
              disabled={isMissing}
              onClick={() => onChoose(format)}
              className={cn(
                'flex items-center gap-3 rounded-control px-3 py-1 text-start @min-[30rem]/controls:py-2 transition-colors hover:bg-hover',
                'aria-pressed:bg-here disabled:pointer-events-none disabled:opacity-50',
              )}
            >
              <Icon aria-hidden className="size-4.5 shrink-0 text-tx2" />
              <span className="flex min-w-0 flex-col">
                <span className="font-label">{t(name)}</span>
                {/* Where there is little room, the preview says it better. */}
                <span className="@min-[30rem]/controls:sr-only text-note text-tx3">
                  {t(isMissing ? 'exportOnlyCloud' : about)}
                </span>
              </span>
            </button>
          )
        })}
      </div>
    </section>
  )
}

interface ExportContent {
  /**
   * Null as long as there is neither given content nor a detail to build from.
   */
  content: TranscriptContentForExport | null
  /** False while only the detail is there. */
  isComplete: boolean
  /**
   * A failed read counts only when there is nothing to show; with content at hand it stays false.
   */
  hasFailed: boolean
}

/**
 * `given` saves reading the recording again. What a detail leaves out is read in any case. A file that the cloud builds
 * has no summary that only this computer holds.
 */
function useExportContent(
  id: string,
  name: string,
  given: TranscriptContentForExport | undefined,
  isBuiltHere: boolean,
): ExportContent {
  // A hook cannot be called conditionally, so given content changes the argument and not the call.
  const { data: detail, isError } = useTranscript(given ? '' : id)
  // networkMode 'always' lets the read run without a connection, which a recording on this
  // computer does not need. gcTime 0 drops the answer once nothing uses it, so a later opening
  // reads again. Just data is taken: after a failure it stays undefined, and so isComplete stays
  // false.
  const more = useQuery({
    queryKey: ['export-more', id],
    queryFn: () => readMoreForExport(id),
    networkMode: 'always',
    gcTime: 0,
    refetchOnWindowFocus: false,
  }).data
  // Yields null without a base, the base alone while more is being read, and then both merged. For
  // a cloud recording, switching between PDF and e-mail flips isBuiltHere, so the content is
  // rebuilt without or with the summary from this computer.
  const content = useMemo(() => {
    const base = given ?? (detail && buildExportContentFromDetail(detail, name))
    return base && more ? withMoreContent(base, isBuiltHere ? more : { ...more, summary: '' }) : (base ?? null)
  }, [given, detail, name, more, isBuiltHere])
  return { content, isComplete: more !== undefined, hasFailed: !content && isError }
}
