/*
 * Saves an export as a file and tells the person the outcome in notifications. A recording in the
 * account takes the cloud way, any other is built on this computer from the content passed in.
 * Both ways end in the same three outcomes, and a cancelled dialog is neither success nor failure:
 * it shows no message. The first export is noted in the onboarding checklist without holding up
 * the save.
 */
import { sendJson } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { explainError, explainKnownError } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { dismissNotify, notify } from '@renderer/lib/notify'
import { ONBOARDING_UPDATED_EVENT } from '@renderer/lib/onboarding/record'
import type { TranscriptContentForExport } from '@shared/export/content'
import type { ExportOptions } from '@shared/export/options'
import { copiesOf } from '@shared/recordings/copies'
import { SECOND } from '@shared/time/durations'
import { buildLocalExportFile, canExportLocally } from './build-file'
import { exportTranscriptNative, isExportCanceled, saveLocalExportNative } from './export-to-file'
import { type ExportFormat, FORMAT_INFO } from './requests'
import { exportWords } from './words'

type SaveOutcome = 'saved' | 'canceled' | 'failed'

interface ExportToSave {
  transcriptId: string
  name: string
  format: ExportFormat
  options?: ExportOptions
  /** A recording on this computer is built from this, and nothing is sent. So is any other without a connection. */
  localContent?: TranscriptContentForExport | null
}

/**
 * Longer-lived on purpose of its two buttons, which open the file or its folder.
 */
const SAVED_TOAST_FOR = 8 * SECOND

/** Asks where to and tells the person how it went. Never rejects. */
export async function saveExport(request: ExportToSave): Promise<SaveOutcome> {
  const { t } = getT(exportWords)
  const name = request.name.trim() || t('txExportDefaultTitle')
  // A title in the options wins over the name. Blank ones do not count, so the title is never
  // empty as long as the default is not.
  const options = { ...request.options, title: request.options?.title?.trim() || name }
  const named = { ...request, name, options }
  return copiesOf({ id: request.transcriptId }).inAccount ? saveFromCloud(named) : saveOnDevice(named)
}

export function formatShortName(format: ExportFormat): string {
  return getT(exportWords).t(FORMAT_INFO[format].shortKey)
}

async function saveFromCloud({
  transcriptId,
  name,
  format,
  options,
  localContent,
}: ExportToSave): Promise<SaveOutcome> {
  const shortName = formatShortName(format)
  const toast = showProgress(shortName)
  try {
    const reply = await exportTranscriptNative(transcriptId, name, format, options, localContent)
    if (isExportCanceled(reply)) {
      // The progress message has to go here, since no other message takes its place.
      dismissNotify(toast)
      return 'canceled'
    }
    // With the id of the progress message, the failure replaces it instead of appearing beside it.
    if (!reply.success) return announceFailure(shortName, { id: toast, body: explainKnownError(reply.error) })
    markFirstExport()
    announceSaved(shortName, reply.filePath, toast)
    return 'saved'
  } catch (error) {
    console.error('[export] save failed:', error)
    return announceFailure(shortName, { id: toast, body: explainError(error) })
  }
}

async function saveOnDevice({ name, format, options, localContent }: ExportToSave): Promise<SaveOutcome> {
  const shortName = formatShortName(format)
  // Checked before anything is built: the format must be one that can be made here, and there must
  // be content to make it from.
  if (!canExportLocally(format) || !localContent) {
    console.error('[export] a local recording cannot be exported as', format, localContent ? '' : '(no content)')
    return announceFailure(shortName)
  }
  // The other formats show no progress, and `toast` stays undefined for them.
  const toast = format === 'docx' || format === 'pdf' ? showProgress(shortName) : undefined
  try {
    const file = await buildLocalExportFile(localContent, format, options)
    // Gone before the save begins, which is why the messages after it carry no id.
    if (toast !== undefined) dismissNotify(toast)
    const reply = await saveLocalExportNative(name, format, file)
    if (isExportCanceled(reply)) return 'canceled'
    if (!reply.success) return announceFailure(shortName, { body: explainKnownError(reply.error) })
    markFirstExport()
    announceSaved(shortName, reply.filePath)
    return 'saved'
  } catch (error) {
    console.error('[export] local save failed:', error)
    // If building the file threw, the progress message is still there and turns into this one. The
    // text is the general one, as no body is given.
    return announceFailure(shortName, { id: toast })
  }
}

function announceSaved(format: string, path?: string, toast?: string | number): void {
  const { t } = getT(exportWords)
  // Makes a click handler that catches its own failure, so a file that cannot be opened ends up in
  // the log and not as an unhandled rejection.
  const open = (run: (path: string) => Promise<unknown>) => () =>
    void (path && run(path).catch(logFailure('[export] the saved file could not be shown:')))
  notify('success', t('exportSavedTitle', { format }), {
    id: toast,
    duration: SAVED_TOAST_FOR,
    body: path?.split(/[/\\]/).at(-1),
    action: path ? { label: t('exportOpenFile'), onClick: open(desktop.file.openPath) } : undefined,
    cancel: path ? { label: t('exportShowInFolder'), onClick: open(desktop.file.showItemInFolder) } : undefined,
  })
}

/**
 * Returns the outcome, so that a caller can announce and return in one statement.
 */
function announceFailure(format: string, options: { id?: string | number; body?: string | null } = {}): 'failed' {
  const { t } = getT(exportWords)
  // `body` comes after the spread, so a null or missing explanation gives way to the general text.
  notify('error', t('exportFailedTitle', { format }), { ...options, body: options.body ?? t('exportFailedGeneric') })
  return 'failed'
}

function showProgress(format: string): string | number {
  return notify('progress', getT(exportWords).t('exportSaving', { format }))
}

/** In the list of first steps. No save waits for it, or fails with it. */
function markFirstExport(): void {
  // The event is sent after the service has accepted the change, so listeners that reload then
  // find it. A failure is dropped.
  sendJson('PATCH', apiPath`/onboarding/checklist`, { checklist: { first_export: new Date().toISOString() } }).then(
    () => window.dispatchEvent(new Event(ONBOARDING_UPDATED_EVENT)),
    () => {},
  )
}
