import { defineWords } from '@renderer/lib/i18n/define'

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
})
