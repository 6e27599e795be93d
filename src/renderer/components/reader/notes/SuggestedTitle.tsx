import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import { localStore } from '@renderer/lib/local-store'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { Sparkles, X } from 'lucide-react'
import { useState } from 'react'
import { useRename } from '../frame/use-rename'
import { readerNotesWords } from './words'

/** The title that came with the AI notes. One that was hidden stays so; another one shows again. */
export function SuggestedTitle({ recording }: { recording: OpenRecording }) {
  const { t } = useT(readerNotesWords)
  const rename = useRename(recording)
  const storageKey = namespacedCacheKey('suggested-title-hidden', recording.here ?? recording.id)
  const [hidden, setHidden] = useState(() => localStore.read(storageKey))
  const title = recording.detail.suggestedTranscriptName?.trim()
  if (!title || title === recording.title || title === hidden) return null

  function hide(title: string) {
    setHidden(title)
    localStore.write(storageKey, title)
  }

  return (
    <section
      aria-label={t('txNotesSuggestedTitle')}
      className="flex max-w-full items-center gap-1 self-start rounded-chip bg-aibg ps-2.5 text-small"
    >
      <Sparkles aria-hidden className="size-3.5 shrink-0 text-ai" />
      <bdi className="truncate px-1" title={title}>
        {title}
      </bdi>
      <Button variant="link" size="sm" onClick={() => void rename(title)}>
        {t('txNotesUseTitle')}
      </Button>
      <IconButton size="sm" label={t('txNotesHideTitle')} onClick={() => hide(title)}>
        <X className="size-3.5" />
      </IconButton>
    </section>
  )
}
