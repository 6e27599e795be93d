/*
 * Gathers the English texts of the export sheet and the follow-up e-mail card into one set.
 * Components read it through `useT`, and `formats.ts` derives its key type from it, so a key that
 * is renamed here and still used there fails the type check.
 */
import { documentWords, exportWords } from '@renderer/lib/export/words'
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * The shared sets are spread first, so a key written below wins over one of the same name. Keys
 * such as `exportShortPdf` and `exportSectionSummary` come in through these spreads. Names in
 * braces, as in `Save as {format}`, are filled in by the caller and have to stay as they are in a
 * translation.
 */
export const exportSheetWords = defineWords('desktop', {
  ...exportWords.messages,
  ...documentWords.messages,

  exportMenu: 'Export',
  exportMenuMore: 'More formats and choices',
  exportTitle: 'Export',
  exportFormat: 'Format',
  exportFormatEmail: 'E-mail',
  exportAboutPdf: 'Looks the same everywhere',
  exportAboutDocx: 'To edit and comment',
  exportAboutTxt: 'Words only',
  exportAboutMd: 'For notes and wikis',
  exportAboutSrt: 'Subtitles for a video',
  exportAboutPptx: 'The recap as slides',
  exportAboutEmail: 'A short recap to paste',
  exportOnlyCloud: 'Only for recordings in the cloud',

  exportInclude: 'Include',
  exportMoveSection: 'Move {section}',
  exportMoveSectionHint: 'Drag, or use the up and down keys',
  exportTimes: 'Times in the transcript',
  exportTimesParagraph: 'Every paragraph',
  exportTimes1m: 'Every minute',
  exportTimes5m: 'Every 5 minutes',
  exportTimes10m: 'Every 10 minutes',
  exportTimesNone: 'None',

  exportPreview: 'Preview',
  exportPreviewEmpty: 'There is nothing to export yet. Tick a part of the recording.',
  exportNoAccess: 'This recording is not shared with you any more.',
  exportPreviewFailed: 'The preview could not be made. Saving may still work.',
  exportSave: 'Save as {format}',
  exportCopyEmail: 'Copy for e-mail',
  exportContentFailed: 'The recording could not be read.',

  followUpDraft: 'Draft follow-up email',
  followUpBodyCopied: 'The text is on the clipboard',
  followUpBodyCopiedHint: 'It is too long for a link. Paste it into the draft.',
  followUpFailed: 'The draft could not be opened',
})
