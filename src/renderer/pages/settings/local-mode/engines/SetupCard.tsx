import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { SettingsCard } from '../../SettingsCard'
import { SetupOutcome } from './SetupOutcome'
import { runSetupAction, useSetupStore } from './setup-action'
import { engineWords } from './words'

/** One button that installs all that this computer can use. */
export function SetupCard() {
  const { t } = useT(engineWords)
  const { running } = useSetupStore()
  return (
    <SettingsCard
      title={t('localTabSetupTitle')}
      note={t('localTabSetupNote')}
      control={
        <Button
          loading={running === 'auto-setup'}
          disabled={running !== null}
          onClick={() => runSetupAction({ kind: 'auto-setup' })}
        >
          {t('localTabSetup')}
        </Button>
      }
    >
      <SetupOutcome kinds={['auto-setup']} />
    </SettingsCard>
  )
}
