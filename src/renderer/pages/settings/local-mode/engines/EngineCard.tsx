/*
 * Shows the state of the speech engine and lets the user install it, open its folder and pick its
 * backend. What is on disk comes from a status query, and the progress of a running install from
 * the shared engine store. The install action stores its own result and then reads the status
 * again, so that title note, path and button label follow. The backend select only writes a
 * setting; the install is started by the button.
 */
import { Button } from '@renderer/components/ui/Button'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop } from '@renderer/lib/desktop'
import { explainOrQuote } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { installEngine, useEngineStore } from '@renderer/lib/local-mode/engine'
import { notify } from '@renderer/lib/notify'
import { useDesktopSetting } from '@renderer/lib/settings'
import { errorMessage } from '@shared/errors'
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { DesktopSelect, SettingsRows } from '../../rows'
import { SettingsCard } from '../../SettingsCard'
import { updateDesktopSetting } from '../../save-setting'
import { resolveComputeEngineOverride, useCudaOption } from './cuda-option'
import { engineWords } from './words'

const BACKENDS = ['auto', 'cublas', 'vulkan', 'cpu'] as const

/** The program that turns speech into text: its version, what it runs on, and how to install it. */
export function EngineCard() {
  const { t } = useT(engineWords)
  const { installing, installed } = useEngineStore()
  // The installed value from the store is part of the key, so a change of it reads the status
  // afresh. Until that answer arrives status is undefined, which hides the path and disables the
  // install button.
  const { data: status, refetch } = useQuery({
    queryKey: ['engine-status', installed],
    queryFn: () => desktop.engine.status(),
    retry: false,
  })
  const isSlowLive = useDesktopSetting('whisper_live_decode_mode')?.startsWith('cold-')
  // Holds error after a failure or note after a success, never both; each new install empties it
  // first.
  const [outcome, setOutcome] = useState<{ error?: string; note?: string }>({})
  const [install, isBusy] = useBusyAction(async () => {
    setOutcome({})
    try {
      // An install can succeed and still carry a reason for falling back from the graphics card;
      // that reason then takes the place of the plain success text.
      const { gpuFallbackReason: reason } = await installEngine()
      setOutcome({ note: reason ? t('engineFellBack', { reason }) : t('engineInstalled') })
    } catch (error) {
      setOutcome({ error: errorMessage(error) })
    }
    // Runs after a failure too, since the store's installed value need not have changed then and
    // the key alone would not cause a new read.
    await refetch()
  })
  // The file is there but the engine does not count as installed. The note then says so instead of
  // giving a version, and the button still offers a reinstall or an update.
  const isBroken = status?.binaryOnDisk && !status.installed
  const versionText = status?.version ? t('engineVersion', { version: status.version }) : t('engineNotInstalled')

  async function openFolder() {
    // A rejected call is turned into the shape of a refused reply, so the next line deals with
    // both.
    const reply = await desktop.engine.openInstallFolder().catch((error: unknown) => ({ ok: false, error }) as const)
    if (!reply.ok) notify('error', t('engineFolderFailed'), { body: explainOrQuote(reply.error) })
  }

  return (
    <SettingsCard
      title={t('engineTitle')}
      note={
        installing
          ? t('engineBusy', { phase: installing.phase, percent: installing.percent })
          : status && (isBroken ? t('engineDoesNotStart') : versionText)
      }
      control={
        <div className="flex flex-wrap gap-2">
          {status?.binaryOnDisk && (
            <Button size="sm" variant="ghost" onClick={openFolder}>
              {t('engineFolder')}
            </Button>
          )}
          <Button size="sm" loading={isBusy || installing !== null} disabled={!status} onClick={install}>
            {status?.updateAvailable
              ? t('engineUpdate', { version: status.pinnedVersion })
              : t(status?.binaryOnDisk ? 'engineReinstall' : 'engineInstall')}
          </Button>
        </div>
      }
    >
      {status?.binaryOnDisk && (
        <p dir="ltr" className="wrap-anywhere -mt-3 select-text text-start text-small text-tx3">
          {status.binaryPath}
        </p>
      )}
      {(outcome.error || outcome.note) && (
        <p role="status" className={outcome.error ? 'wrap-anywhere text-bad' : 'wrap-anywhere text-tx2'}>
          {outcome.error ?? outcome.note}
        </p>
      )}
      {isSlowLive && !outcome.note && <p className="text-tx2">{t('engineSlowLive')}</p>}
      <SettingsRows>
        <BackendRow />
      </SettingsRows>
    </SettingsCard>
  )
}

/** Each way of computing is a build of its own. */
function BackendRow() {
  const { t } = useT(engineWords)
  const stored = useDesktopSetting('whisper_engine_variant')
  // A forced Vulkan setting can lock the select and replace its note; the select still shows the
  // stored variant.
  const override = resolveComputeEngineOverride(useDesktopSetting('whisper_force_vulkan') === 'true')
  // The speech verdict goes by 'whisper', while the option it applies to is 'cublas'.
  const cuda = useCudaOption('whisper')
  return (
    <DesktopSelect
      id="speech-backend"
      label={t('localTabRunsOn')}
      description={
        <>
          <span className="block">{override.note ?? t('localTabSpeechBackendNote')}</span>
          {cuda.note && <span className="text-tx3">{cuda.note}</span>}
        </>
      }
      disabled={override.controlDisabled}
      value={BACKENDS.find((backend) => backend === stored) ?? 'auto'}
      options={BACKENDS.map((value) =>
        value === 'cublas' ? { value, ...cuda } : { value, label: t('localTabBackendName', { backend: value }) },
      )}
      onChange={(chosen) => updateDesktopSetting('whisper_engine_variant', chosen)}
    />
  )
}
