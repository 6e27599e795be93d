import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { MoreMenuPart } from '@renderer/lib/reader/page'
import { Search } from 'lucide-react'
import { useFindBar } from './find-bar-store'
import { findWords } from './words'

export function useFindMenu({ savesTo }: OpenRecording): MoreMenuPart {
  const { t } = useT(findWords)
  const open = useFindBar((bar) => bar.open)
  const label = t(savesTo === 'cloud' ? 'readerFindMenu' : 'readerFindMenuReadOnly')
  return { items: [{ id: 'find', label, icon: Search, onSelect: () => open() }] }
}
