import { Button } from '@renderer/components/ui/Button'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { installEngine, useEngineStore } from '@renderer/lib/local-mode/engine'
import { errorMessage } from '@shared/errors'
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { SettingsCard } from '../../SettingsCard'
import { graphicsWords } from './words'

/** The program that turns speech into text: its version, and how to install or update it. */
export function EngineCard() {
  const { t } = useT(graphicsWords)
  const { installing, installed } = useEngineStore()
  const { data: status, refetch } = useQuery({
    queryKey: ['engine-status', installed],
    queryFn: () => desktop.engine.status(),
    retry: false,
  })
  const [error, setError] = useState('')
  const [install, isBusy] = useBusyAction(async () => {
    setError('')
    await installEngine().catch((failure: unknown) => setError(errorMessage(failure)))
    await refetch()
  })
  const needsInstall = status && !status.installed
  const versionText = status?.version ? t('engineVersion', { version: status.version }) : t('engineNotInstalled')
  const stateText = needsInstall && status.binaryOnDisk ? t('engineDoesNotStart') : versionText

  return (
    <SettingsCard
      title={t('engineTitle')}
      note={
        installing ? t('engineBusy', { phase: installing.phase, percent: installing.percent }) : status && stateText
      }
      control={
        <div className="flex flex-wrap gap-2">
          {status?.binaryOnDisk && (
            <Button
              size="sm"
              variant="ghost"
              onClick={() => desktop.engine.openInstallFolder().catch(logFailure('[Engine] folder not opened:'))}
            >
              {t('engineFolder')}
            </Button>
          )}
          {(needsInstall || status?.updateAvailable || isBusy) && (
            <Button size="sm" loading={isBusy || installing !== null} onClick={install}>
              {status?.installed ? t('engineUpdate', { version: status.pinnedVersion }) : t('engineInstall')}
            </Button>
          )}
        </div>
      }
    >
      {error ? (
        <p role="alert" className="wrap-anywhere text-bad">
          {error}
        </p>
      ) : (
        status?.binaryOnDisk && <p className="wrap-anywhere select-text text-small text-tx3">{status.binaryPath}</p>
      )}
    </SettingsCard>
  )
}
