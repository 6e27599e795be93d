/*
 * Defines the English texts of the export in two sets, both under 'desktop': the words written
 * into a document, which come from a shared list, and those for dialogs, notifications and
 * e-mails. Code gets at them through `getT` and a key.
 */
import { defineWords } from '@renderer/lib/i18n/define'
import { DOCUMENT_WORDS } from '@shared/export/wording'

/** The words inside a document. */
export const documentWords = defineWords('desktop', DOCUMENT_WORDS)

/**
 * `FORMAT_INFO` refers to the format names by key, so renaming one here means renaming it there.
 * The names in braces are filled in by the caller: `{format}` takes the short name, as in "PDF
 * file saved", and `{title}` the recording's title.
 */
export const exportWords = defineWords('desktop', {
  apiExportDialogTitle: 'Export as {format}',
  apiFileTypeAll: 'All files',
  apiSaveFileFailed: 'The file could not be saved.',
  apiFormatTxt: 'Plain text',
  apiFormatSrt: 'SRT subtitles',
  apiFormatVtt: 'WebVTT subtitles',
  apiFormatJson: 'JSON',
  apiFormatMd: 'Markdown',
  apiFormatPdf: 'PDF',
  apiFormatDocx: 'Word document',
  apiFormatPptx: 'PowerPoint slides',

  exportShortTxt: 'Text',
  exportShortSrt: 'SRT',
  exportShortVtt: 'WebVTT',
  exportShortMd: 'Markdown',
  exportShortPdf: 'PDF',
  exportShortDocx: 'Word',
  exportShortPptx: 'PowerPoint',

  txExportDefaultTitle: 'Untitled recording',
  exportSaving: 'Preparing the {format} file',
  exportSavedTitle: '{format} file saved',
  exportFailedTitle: 'The {format} file was not saved',
  exportFailedGeneric: 'The recording is as it was. Try again.',
  exportOpenFile: 'Open',
  exportShowInFolder: 'Show in folder',

  exportEmailKeyTakeaways: 'Key takeaways',
  exportEmailActionItems: 'Action items',
  exportEmailNotes: 'Notes',
  v2ReaderDecisions: 'Decisions',
  exportEmailOpenRecording: 'Open the recording',
  exportEmailFooter: 'Written with Quorvel',
  exportEmailCopied: 'Recap copied',
  exportEmailCopiedBody: 'Paste it into an e-mail.',
  exportEmailCopyFailed: 'The recap could not be copied',

  followUpSubject: 'Follow-up: {title}',
  followUpThanks: 'Thank you for your time. Here is what we talked about and what comes next.',
})
