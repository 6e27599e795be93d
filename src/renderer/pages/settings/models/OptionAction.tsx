import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Spinner } from '@renderer/components/ui/Spinner'
import { desktop } from '@renderer/lib/desktop'
import { explainError } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { useEngineStore } from '@renderer/lib/local-mode/engine'
import { installSet, SMART_PICKS_ENGINE_ID } from '@renderer/lib/local-mode/install-set'
import { cancelDownloads, statusOf, useModelStatesStore } from '@renderer/lib/local-mode/model-states'
import { notify } from '@renderer/lib/notify'
import { formatModelSize } from '@renderer/lib/progress/sizes'
import { joinSentences } from '@shared/text/sentences'
import { Download, Ellipsis, FileAudio, RotateCw, Trash2, Users, X } from 'lucide-react'
import { useState } from 'react'
import { updateDesktopSetting } from '../save-setting'
import type { LocalModelOption } from './option'
import { ReadyChip } from './option-parts'
import { SpeakerModelDialog } from './SpeakerModelDialog'
import { modelWords } from './words'

interface OptionActionProps {
  option: LocalModelOption
  name: string
}

/** The end of a model's row: its state, and what can be done in that state. */
export function OptionAction(props: OptionActionProps) {
  return (
    <div className="flex items-center justify-end gap-1.5">
      <Control {...props} />
    </div>
  )
}

function Control({ option, name }: OptionActionProps) {
  switch (option.status) {
    case 'ready':
      return (
        <>
          <ReadyChip />
          <OptionMenu option={option} name={name} />
        </>
      )
    case 'queued':
    case 'downloading':
      return <UnderWay option={option} name={name} />
    default:
      return <DownloadButton option={option} name={name} />
  }
}

function UnderWay({ option: { status, percent, modelIds }, name }: OptionActionProps) {
  const { t } = useT(modelWords)
  return (
    <>
      {status === 'queued' && <span className="text-small text-tx2">{t('localQueued')}</span>}
      {status === 'downloading' && (
        <span className="font-label text-small tabular-nums">
          {percent === null ? <Spinner className="size-3.5" /> : t('localPercent', { percent })}
        </span>
      )}
      {/* The second half of a double click on Download lands here. */}
      <IconButton
        size="sm"
        label={t('localCancelNamed', { name })}
        onClick={({ detail }) => detail < 2 && cancelDownloads(modelIds)}
      >
        <X />
      </IconButton>
    </>
  )
}

/** Asks first for a model that needs more memory than there is. */
export function DownloadButton({ option, name }: OptionActionProps) {
  const { t } = useT(modelWords)
  const [isStarting, setIsStarting] = useState(false)
  const [isAsking, setIsAsking] = useState(false)
  const hasFailed = option.status === 'failed'
  const isTooLarge = option.fit.verdict === 'wont_fit' && !hasFailed

  async function download() {
    const missing = option.modelIds.filter((id) => statusOf(id, useModelStatesStore.getState()) !== 'ready')
    // A speech model is of no use without the program that runs it.
    const needsEngine = option.kind === 'transcription' && !useEngineStore.getState().installed
    setIsStarting(needsEngine)
    await installSet(needsEngine ? [SMART_PICKS_ENGINE_ID, ...missing] : missing)
    setIsStarting(false)
  }

  return (
    <>
      <Button
        size="sm"
        loading={isStarting}
        aria-label={t(hasFailed ? 'localRetryNamed' : 'localDownloadNamed', { name })}
        onClick={isTooLarge ? () => setIsAsking(true) : download}
      >
        {hasFailed ? <RotateCw className="size-3.5" /> : <Download className="size-3.5" />}
        {t(hasFailed ? 'localRetry' : 'localDownload')}
      </Button>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title={t('localDownloadAnywayTitle', { name })}
        description={joinSentences(
          t('localFitReason', { reason: option.fit.reason }),
          option.kind === 'llm' && t('localDownloadAnywayAi'),
          t('localPicksSize', { size: formatModelSize(option.sizeBytes) }),
        )}
        confirmText={t('localDownloadAnyway')}
        onConfirm={() => void download()}
      />
    </>
  )
}

/** What can be done with a model that is on this computer. */
function OptionMenu({ option, name }: { option: LocalModelOption; name: string }) {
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
