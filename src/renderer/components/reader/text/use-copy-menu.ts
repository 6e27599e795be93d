import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { MoreMenuPart } from '@renderer/lib/reader/page'
import { transcriptFullText } from '@renderer/lib/transcript/full-text'
import { Copy } from 'lucide-react'
import { textWords } from './words'

export function useCopyMenu({ detail }: OpenRecording): MoreMenuPart {
  const { t } = useT(textWords)
  const isEmpty = detail.segments.length === 0 && !detail.fullText

  async function copy() {
    try {
      await navigator.clipboard.writeText(transcriptFullText(detail))
      notify('success', t('readerTranscriptCopied'))
    } catch (error) {
      console.error('[Reader] transcript not copied:', error)
      notify('error', t('readerTranscriptNotCopied'))
    }
  }

  return { items: [{ id: 'copy', label: t('readerCopyTranscript'), icon: Copy, onSelect: copy, disabled: isEmpty }] }
}
