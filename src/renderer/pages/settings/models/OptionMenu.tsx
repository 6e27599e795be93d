import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { desktop } from '@renderer/lib/desktop'
import { explainError } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { formatModelSize } from '@renderer/lib/progress/sizes'
import { Ellipsis, FileAudio, Trash2, Users } from 'lucide-react'
import { useState } from 'react'
import { updateDesktopSetting } from '../save-setting'
import type { LocalModelOption } from './option'
import { SpeakerModelDialog } from './SpeakerModelDialog'
import { modelWords } from './words'

/** What can be done with a model that is on this computer. */
export function OptionMenu({ option, name }: { option: LocalModelOption; name: string }) {
  const { t } = useT(modelWords)
  const [isAsking, setIsAsking] = useState(false)
  const [isChoosing, setIsChoosing] = useState(false)

  async function remove() {
    try {
      for (const modelId of option.modelIds) await desktop.offline.models.delete({ modelId })
    } catch (error) {
      notify('error', t('localRemoveFailed'), { body: explainError(error) })
    }
  }

  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button variant="ghost" size="icon-sm" aria-label={t('localMoreNamed', { name })}>
            <Ellipsis />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          {option.purpose && !option.inUse && (
            <>
              <DropdownMenuItem onSelect={() => updateDesktopSetting('offline_default_stt_model', option.id)}>
                <FileAudio />
                {t('localUseForFiles')}
              </DropdownMenuItem>
              <DropdownMenuSeparator />
            </>
          )}
          {option.kind === 'diarization' && (
            <>
              <DropdownMenuItem onSelect={() => setIsChoosing(true)}>
                <Users />
                {t('localSpeakerModelChoose')}
              </DropdownMenuItem>
              <DropdownMenuSeparator />
            </>
          )}
          <DropdownMenuItem variant="destructive" onSelect={() => setIsAsking(true)}>
            <Trash2 />
            {t('localRemove')}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <SpeakerModelDialog open={isChoosing} onOpenChange={setIsChoosing} />
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        variant="destructive"
        title={t('localRemoveTitle', { name })}
        description={t('localRemoveBody', { size: formatModelSize(option.sizeBytes) })}
        confirmText={t('localRemoveConfirm')}
        onConfirm={remove}
      />
    </>
  )
}
