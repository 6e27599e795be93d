/** The choice of the model for live captions. */
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { readyModelIds, useModelStatesStore } from '@renderer/lib/local-mode/model-states'
import { getDesktopSetting, useDesktopSetting } from '@renderer/lib/settings'
import { isStaffRole } from '@shared/cloud/account'
import {
  isStreamingAsrModelId,
  KROKO_LIVE_SETTING_KEY,
  krokoLiveEnabled,
  resolveFileSttModel,
} from '@shared/models/speech-models'
import { updateDesktopSetting } from '../save-setting'

const SEEDED_LIVE_MODEL = 'whisper-small'

export function useStreamingModelAccess(): { isStaff: boolean; streamingAllowed: boolean } {
  const isStaff = useAuthStore(({ userProfile }) => isStaffRole(userProfile?.role))
  const isOn = krokoLiveEnabled(useDesktopSetting(KROKO_LIVE_SETTING_KEY))
  return { isStaff, streamingAllowed: isStaff && isOn }
}

export async function chooseLiveModel(modelId: string): Promise<void> {
  const current = getDesktopSetting('offline_meeting_stt_model')
  const leavesWhisper = current && !isStreamingAsrModelId(current) && isStreamingAsrModelId(modelId)
  if (leavesWhisper && !(await updateDesktopSetting('offline_kroko_previous_live_model', current))) return
  if (leavesWhisper && !(await keepFileModel(modelId))) return
  await updateDesktopSetting('offline_meeting_stt_model', modelId)
}

/** Switching them off leaves nobody on a model that they can't see. */
export async function setStreamingModelsShown(isShown: boolean): Promise<void> {
  if (!(await updateDesktopSetting(KROKO_LIVE_SETTING_KEY, `${isShown}`))) return
  if (isShown || !isStreamingAsrModelId(getDesktopSetting('offline_meeting_stt_model'))) return
  const previous = getDesktopSetting('offline_kroko_previous_live_model') || SEEDED_LIVE_MODEL
  await updateDesktopSetting('offline_meeting_stt_model', previous)
}

/** Files use the live model while they have none of their own, and a streaming model must not take that from them. */
async function keepFileModel(nextLiveModelId: string): Promise<boolean> {
  const readyIds = readyModelIds(useModelStatesStore.getState().states)
  const batchSttModelId = getDesktopSetting('offline_default_stt_model')
  const fileModelWith = (liveSttModelId?: string) => resolveFileSttModel({ liveSttModelId, batchSttModelId, readyIds })
  const current = fileModelWith(getDesktopSetting('offline_meeting_stt_model'))
  if (!current || current === fileModelWith(nextLiveModelId)) return true
  return updateDesktopSetting('offline_default_stt_model', current)
}
