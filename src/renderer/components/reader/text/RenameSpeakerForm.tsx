import { IconButton } from '@renderer/components/ui/IconButton'
import { Input } from '@renderer/components/ui/Input'
import { commonWords, useT } from '@renderer/lib/i18n'
import { isEnter } from '@renderer/lib/keys'
import { Check, X } from 'lucide-react'
import { useId, useState } from 'react'
import { textWords } from './words'

interface RenameSpeakerFormProps {
  name?: string
  /** Of the field. */
  label?: string
  placeholder?: string
  /** Offered while a name is typed. */
  names?: readonly string[]
  /** Resolves with false when the name was not saved: the typed name then stays. */
  onSave(name: string): Promise<boolean | undefined>
  /** Without it the field stays where it is, and does not take the focus. */
  onClose?(): void
}

export function RenameSpeakerForm({
  name = '',
  label,
  placeholder,
  names = [],
  onSave,
  onClose,
}: RenameSpeakerFormProps) {
  const { t } = useT(textWords)
  const common = useT(commonWords)
  const namesId = useId()
  const [typed, setTyped] = useState(name)
  const [state, setState] = useState<'idle' | 'saving' | 'failed'>('idle')

  function close() {
    setTyped(name)
    onClose?.()
  }

  async function save() {
    if (state === 'saving') return
    if (!typed.trim()) return close()
    setState('saving')
    const isSaved = await onSave(typed.trim()).catch(() => false)
    setState(isSaved === false ? 'failed' : 'idle')
    if (isSaved !== false) close()
  }

  return (
    <div className="my-1 flex flex-wrap items-center gap-1">
      <Input
        autoFocus={Boolean(onClose)}
        value={typed}
        list={names.length > 0 ? namesId : undefined}
        aria-label={label ?? t('readerSpeakerName')}
        placeholder={placeholder}
        aria-invalid={state === 'failed'}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => setTyped(target.value)}
        onKeyDown={(event) => {
          if (isEnter(event.nativeEvent)) void save()
          if (event.key === 'Escape') close()
          event.stopPropagation()
        }}
        className="w-32 max-w-56 flex-1"
      />
      <datalist id={namesId}>
        {names.map((each) => (
          <option key={each} value={each} />
        ))}
      </datalist>
      {(onClose || typed) && (
        <>
          <IconButton size="sm" label={t('readerSaveName')} loading={state === 'saving'} onClick={save}>
            <Check />
          </IconButton>
          <IconButton size="sm" label={common.t('cancel')} onClick={close}>
            <X />
          </IconButton>
        </>
      )}
      {state === 'failed' && (
        <p role="alert" className="text-bad text-small">
          {t('readerRenameFailed')}
        </p>
      )}
    </div>
  )
}
