import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@renderer/components/ui/Dialog'
import { RadioCard, RadioGroup } from '@renderer/components/ui/RadioGroup'
import { useT } from '@renderer/lib/i18n'
import { installSet } from '@renderer/lib/local-mode/install-set'
import { useModelManifest } from '@renderer/lib/local-mode/manifest'
import { formatModelDisplayName } from '@renderer/lib/local-mode/model-names'
import { percentOf, statusOf, useModelStates } from '@renderer/lib/local-mode/model-states'
import { formatModelSize } from '@renderer/lib/progress/sizes'
import { useDesktopSetting } from '@renderer/lib/settings'
import {
  chosenSpeakerEmbeddingId,
  resolveSpeakerEmbeddingId,
  SPEAKER_EMBEDDING_MODELS,
  SPEAKER_EMBEDDING_SETTING_KEY,
} from '@shared/speakers/speaker-models'
import { updateDesktopSetting } from '../save-setting'
import { modelWords } from './words'

export function SpeakerModelDialog(props: { open: boolean; onOpenChange(open: boolean): void }) {
  const { t } = useT(modelWords)
  return (
    <Dialog {...props}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('localSpeakerModelTitle')}</DialogTitle>
          <DialogDescription>{t('localSpeakerModelBody')}</DialogDescription>
        </DialogHeader>
        <SpeakerModelCard />
      </DialogContent>
    </Dialog>
  )
}

const STATUS_TEXTS = {
  queued: 'v2LocalSpeakerModelQueued',
  ready: 'v2LocalSpeakerModelReady',
  downloading: 'v2LocalSpeakerModelDownloadingNoPercent',
  failed: 'v2LocalSpeakerModelFailed',
  available: 'v2LocalSpeakerModelNotHere',
} as const

/** The choice of the model that compares voices. Until the chosen one is downloaded, a ready one stays in use. */
function SpeakerModelCard() {
  const { t } = useT(modelWords)
  const models = useModelStates()
  const listed = useModelManifest().manifest?.models ?? []
  const setting = useDesktopSetting(SPEAKER_EMBEDDING_SETTING_KEY)
  const chosen = chosenSpeakerEmbeddingId(setting)
  const inUse = resolveSpeakerEmbeddingId(setting, (id) => statusOf(id, models) === 'ready')

  async function saveChoice(modelId: string) {
    const status = statusOf(modelId, models)
    const isSaved = await updateDesktopSetting(SPEAKER_EMBEDDING_SETTING_KEY, modelId)
    if (isSaved && (status === 'available' || status === 'failed')) await installSet([modelId])
  }

  function statusText(modelId: string): string {
    if (modelId === inUse) return t('v2LocalInUse')
    const status = statusOf(modelId, models)
    const percent = status === 'downloading' ? percentOf(modelId, models) : null
    return percent === null ? t(STATUS_TEXTS[status]) : t('v2LocalSpeakerModelDownloading', { percent })
  }

  return (
    <RadioGroup
      aria-label={t('localSpeakerModelTitle')}
      value={chosen}
      onValueChange={saveChoice}
      className="grid gap-2"
    >
      {SPEAKER_EMBEDDING_MODELS.flatMap(({ id }) => listed.find((entry) => entry.id === id) ?? []).map(
        ({ id, size_bytes }) => (
          // A click on the one that is already chosen downloads it again.
          <RadioCard key={id} value={id} onClick={() => id === chosen && saveChoice(id)}>
            <span className="font-label">{formatModelDisplayName(id)}</span>
            <span className="text-small text-tx2 tabular-nums">
              {formatModelSize(size_bytes)} · {statusText(id)}
            </span>
          </RadioCard>
        ),
      )}
    </RadioGroup>
  )
}
