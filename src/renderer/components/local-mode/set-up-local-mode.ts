/*
 * Brings this computer to the point where it can transcribe, in a fixed order: look up what is on
 * offer and what is here, pick a model, install the engine, download the model. The stores are
 * read afresh at each step, so a second call after a failure skips what is already there. It
 * resolves without a value, and the caller learns of a failure through the rejection.
 */
import { isUnserved } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { installEngine, useEngineStore } from '@renderer/lib/local-mode/engine'
import { hardwareQuery } from '@renderer/lib/local-mode/hardware'
import { manifestQuery } from '@renderer/lib/local-mode/manifest'
import { downloadModel, statusOf, useModelStatesStore } from '@renderer/lib/local-mode/model-states'
import { refreshOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import { recommendSpeechModel } from '@renderer/lib/local-mode/speech-model'
import { queryClient } from '@renderer/lib/query-client'
import { localModeViewWords } from './words'

/** Installs the engine and the recommended speech model, where they are missing. Rejects with a sentence to show. */
export async function setUpLocalMode(): Promise<void> {
  const { t } = getT(localModeViewWords)
  // The three run side by side. Without the manifest there is nothing to pick from, so its failure
  // ends the set-up; without a hardware profile the model is picked with null in its place.
  const [manifest, hardware] = await Promise.all([
    queryClient.fetchQuery(manifestQuery).catch((cause) => {
      throw new Error(t(isUnserved(cause) ? 'localSetupNoBridge' : 'localSetupNoList'), { cause })
    }),
    queryClient.fetchQuery(hardwareQuery).catch(() => null),
    refreshOfflineReadiness(),
  ])
  const model = recommendSpeechModel(manifest.models, hardware)
  if (!model) throw new Error(t('localSetupNoModel'))

  if (!useEngineStore.getState().installed) await installEngine()
  // Reached after the engine step, so a computer that has the model but no engine still gets its
  // engine.
  if (statusOf(model.id, useModelStatesStore.getState()) === 'ready') return

  const download = await downloadModel(model.id)
  // Runs before the outcome is looked at, so the readiness is renewed after a cancelled or failed
  // download too.
  await refreshOfflineReadiness()
  if (download.outcome === 'cancelled') throw new Error(t('localSetupDownloadCancelled'))
  if (download.outcome === 'error') throw new Error(`${t('localSetupDownloadFailed')} ${download.error}`)
}
