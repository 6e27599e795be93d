import { IconButton } from '@renderer/components/ui/IconButton'
import { Input } from '@renderer/components/ui/Input'
import { commonWords, useT } from '@renderer/lib/i18n'
import { isEnter } from '@renderer/lib/keys'
import { Check, X } from 'lucide-react'
import { useState } from 'react'
import { textWords } from './words'

interface RenameSpeakerFormProps {
  name: string
  /** Resolves with false when the name was not saved: the typed name then stays. */
  onSave(name: string): Promise<boolean | undefined>
  onClose(): void
}

export function RenameSpeakerForm({ name, onSave, onClose }: RenameSpeakerFormProps) {
  const { t } = useT(textWords)
  const common = useT(commonWords)
  const [typed, setTyped] = useState(name)
  const [state, setState] = useState<'idle' | 'saving' | 'failed'>('idle')

  async function save() {
    if (state === 'saving') return
    if (!typed.trim()) return onClose()
    setState('saving')
    const isSaved = await onSave(typed.trim()).catch(() => false)
    if (isSaved === false) setState('failed')
    else onClose()
  }

  return (
    <div className="my-1 flex flex-wrap items-center gap-1">
      <Input
        autoFocus
        value={typed}
        aria-label={t('readerSpeakerName')}
        aria-invalid={state === 'failed'}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => setTyped(target.value)}
        onKeyDown={(event) => {
          if (isEnter(event.nativeEvent)) void save()
          if (event.key === 'Escape') onClose()
          event.stopPropagation()
        }}
        className="w-56"
      />
      <IconButton size="sm" label={t('readerSaveName')} loading={state === 'saving'} onClick={save}>
        <Check />
      </IconButton>
      <IconButton size="sm" label={common.t('cancel')} onClick={onClose}>
        <X />
      </IconButton>
      {state === 'failed' && (
        <p role="alert" className="text-bad text-small">
          {t('readerRenameFailed')}
        </p>
      )}
    </div>
  )
}
