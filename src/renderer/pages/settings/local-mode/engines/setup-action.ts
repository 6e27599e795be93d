/** The set-up action that this window has started. It goes on, and keeps its result, while another page is open. */
import { desktop, isUnserved } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { queryClient } from '@renderer/lib/query-client'
import { errorMessage } from '@shared/errors'
import type { GpuSetupAction, GpuSetupProgress, SetupResult } from '@shared/models/gpu'
import { create } from 'zustand'
import { engineWords } from './words'

export type SetupKind = GpuSetupAction['kind']

interface SetupState {
  running: SetupKind | null
  progress: GpuSetupProgress | null
  /** Of the last action. */
  result: (SetupResult & { actionKind: SetupKind }) | null
}

/** The keys of all that is known about the graphics card begin with it. */
export const GRAPHICS_KEY = 'graphics-card'

export const useSetupStore = create<SetupState>(() => ({ running: null, progress: null, result: null }))

/** One at a time: the main process would end the one before. */
export async function runSetupAction(action: GpuSetupAction): Promise<void> {
  if (useSetupStore.getState().running) return
  const { gpu } = desktop.offline
  const actionKind = action.kind
  useSetupStore.setState({ running: actionKind, progress: null, result: null })
  gpu.onInstallProgress((progress) => {
    if (progress.actionKind === actionKind) useSetupStore.setState({ progress })
  })
  const result = await gpu.executeAction(action).catch(explainRejection)
  gpu.offInstallProgress()
  useSetupStore.setState({ running: null, progress: null, result: { ...result, actionKind } })
  // A driver or a library may answer now that did not before.
  void queryClient.invalidateQueries({ queryKey: [GRAPHICS_KEY] })
}

function explainRejection(error: unknown): SetupResult {
  const { t } = getT(engineWords)
  const message = isUnserved(error) ? t('localTabBridgeMissing') : errorMessage(error)
  return { ok: false, code: 'ipc_throw', message: message || t('localTabSetupUnexpected') }
}
