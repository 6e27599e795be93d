import { explainError } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { renameRecording } from '@renderer/lib/reader/recording-actions'
import { readerFrameWords } from './words'

export function useRename(recording: OpenRecording): (name: string) => Promise<void> {
  const { t } = useT(readerFrameWords)

  async function rename(name: string, before: string): Promise<void> {
    try {
      const stored = await renameRecording(recording, name)
      const undo = before ? { label: t('readerUndo'), onClick: () => void rename(before, stored) } : undefined
      notify('success', t('txDetailRenamedTo', { name: stored }), { action: undo })
    } catch (error) {
      console.warn('[Reader] rename failed:', error)
      notify('error', t('txDetailRenameFailed'), { body: explainError(error) })
    }
  }

  // From the name as it is stored, which `title` need not be.
  return (name) => rename(name, recording.detail.fileName)
}
