import { defineWords } from '@renderer/lib/i18n/define'

export const postProcessingWords = defineWords('desktop', {
  postProcessingQueueBulkUnavailable: 'Changing several recordings at once is not available.',
  postProcessingQueueNotSignedIn: 'Sign in to change recordings.',
  postProcessingQueueBulkFailed: 'The changes were not queued',
})
