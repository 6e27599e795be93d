import { defineWords } from '@renderer/lib/i18n/define'

export const captureBannerWords = defineWords('desktop', {
  liveCaptureStoppedTitle: 'Audio capture stopped',
  liveCaptureStoppedBody: 'Your recording may not be getting sound. Open Quorvel to check it.',
  liveCaptureAutoStopped: 'Audio capture stopped, so the recording was ended.',
})
