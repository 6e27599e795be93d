import { useHardwareProfile } from '@renderer/lib/local-mode/hardware'
import { useModelManifest } from '@renderer/lib/local-mode/manifest'
import { useModelStates } from '@renderer/lib/local-mode/model-states'
import { useDesktopSetting } from '@renderer/lib/settings'
import { isStreamingAsrModelId } from '@shared/models/speech-models'
import { SPEAKER_EMBEDDING_SETTING_KEY } from '@shared/speakers/speaker-models'
import { localModelCatalog } from './catalog'
import { useStreamingModelAccess } from './live-model'

/** `catalog` is null until all that it is made from has been read, so that its rows do not change their places. */
export function useLocalModelCatalog() {
  const { manifest } = useModelManifest()
  const { profile: hardware, loading: isDetecting } = useHardwareProfile()
  const states = useModelStates()
  const liveModel = useDesktopSetting('offline_meeting_stt_model')
  const { streamingAllowed } = useStreamingModelAccess()
  const settings = {
    defaultStt: useDesktopSetting('offline_default_stt_model'),
    liveStt: streamingAllowed || !isStreamingAsrModelId(liveModel) ? liveModel : undefined,
    defaultAi: useDesktopSetting('offline_default_ai_model'),
    speakerModel: useDesktopSetting(SPEAKER_EMBEDDING_SETTING_KEY),
  }
  const isRead = manifest && states.loaded && !isDetecting
  const catalog = isRead ? localModelCatalog({ ...states, ...settings, models: manifest.models, hardware }) : null
  return { catalog, hardware }
}
