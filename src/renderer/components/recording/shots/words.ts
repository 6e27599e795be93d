import { defineWords } from '@renderer/lib/i18n/define'

export const shotWords = defineWords('desktop', {
  shotAt: 'Screenshot at {time}',
  shotList: 'Screenshots of this recording',
  shotMissing: 'This picture can’t be shown. Its file may be gone.',

  shotViewerCount: '{index} of {count}',
  shotViewerPrevious: 'Previous screenshot',
  shotViewerNext: 'Next screenshot',
  shotViewerZoomIn: 'Zoom in',
  shotViewerZoomOut: 'Zoom out',
  shotViewerFit: 'Fit',
  shotViewerCrop: 'Crop',
  shotViewerUndoCrop: 'Undo crop',
  shotViewerCropFailed: 'The screenshot was not changed.',
  shotViewerDelete: 'Delete',
  shotViewerDeleteTitle: 'Delete this screenshot?',
  shotViewerDeleteBody: 'It can’t be brought back. The recording stays as it is.',
  shotViewerDeleteFailed: 'The screenshot was not deleted.',
})
