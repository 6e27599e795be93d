import { friendlyErrorMessage } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { renameRecording } from '@renderer/lib/reader/recording-actions'
import { readerFrameWords } from './words'

export function useRename(recording: OpenRecording): (name: string) => Promise<void> {
  const { t } = useT(readerFrameWords)
  return async (name) => {
    try {
      notify('success', t('txDetailRenamedTo', { name: await renameRecording(recording, name) }))
    } catch (error) {
      console.warn('[Reader] rename failed:', error)
      notify('error', t('txDetailRenameFailed'), { body: friendlyErrorMessage(error) })
    }
  }
}
