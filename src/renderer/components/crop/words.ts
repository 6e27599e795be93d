/*
 * Texts of the cropper, including the names that its handles have for screen readers.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * `cropHandle` has no branch for 'w', which falls to `other`, as would a handle added later.
 */
export const cropWords = defineWords('desktop', {
  cropLabel: 'The part to keep',
  cropSize: '{width} × {height} pixels',
  cropMove: 'Move the frame with the arrow keys',
  cropHandle:
    '{side, select, nw {Top left corner} n {Top edge} ne {Top right corner} e {Right edge} se {Bottom right corner} s {Bottom edge} sw {Bottom left corner} other {Left edge}}',
  cropReset: 'Whole picture',
  cropConfirm: 'Crop',
  cropFailed: 'The picture could not be cropped.',
})
