/*
 * Lists a display name and an attribution for each model that is ready, by joining the local model
 * states with the manifest on `id`. It draws nothing until both sides yield at least one model.
 */
import { useT } from '@renderer/lib/i18n'
import { useModelManifest } from '@renderer/lib/local-mode/manifest'
import { formatModelDisplayName, getModelAttribution } from '@renderer/lib/local-mode/model-names'
import { readyModelIds, useModelStates } from '@renderer/lib/local-mode/model-states'
import { isStreamingAsrModelId } from '@shared/models/speech-models'
import { SettingsCard } from '../SettingsCard'
import { settingsWords } from '../words'
import { Facts } from './Facts'

/** Names the makers and the licences of the models on this computer. */
export function ModelCreditsCard() {
  const { t } = useT(settingsWords)
  const readyIds = readyModelIds(useModelStates().states)
  const { manifest } = useModelManifest({ enabled: readyIds.length > 0 })
  // Readiness goes by `id`, but the streaming test takes `bundle_id`; the two are not
  // interchangeable. A missing manifest counts as no models.
  const models =
    manifest?.models.filter(({ id, bundle_id }) => readyIds.includes(id) && !isStreamingAsrModelId(bundle_id)) ?? []
  if (models.length === 0) return null
  return (
    <SettingsCard title={t('modelCredits')} note={t('modelCreditsNote')}>
      <Facts rows={models.map((model) => [formatModelDisplayName(model.id), getModelAttribution(model)])} />
    </SettingsCard>
  )
}
