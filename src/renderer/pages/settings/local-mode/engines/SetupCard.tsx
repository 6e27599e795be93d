/*
 * Offers the set-up of this computer at one press and shows its progress and result beneath the
 * button. The running action and the last result come from a store outside the component, so they
 * outlast a change of page.
 */
import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { useOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import { SettingsCard } from '../../SettingsCard'
import { useLocalModePage } from '../pages'
import { SetupOutcome } from './SetupOutcome'
import { runSetupAction, useSetupStore } from './setup-action'
import { engineWords } from './words'

/** One button that installs all that this computer can use. */
export function SetupCard() {
  const { t } = useT(engineWords)
  // An action of any kind disables the button, while only `auto-setup` makes it show as loading.
  const { running, result } = useSetupStore()
  const [, open] = useLocalModePage()
  const { loaded, overall } = useOfflineReadiness()
  // A set-up can complete and readiness can still be `setup-needed`. Waiting for `loaded` keeps
  // the hint from showing before readiness is known.
  const needsSpeechModel = result?.code === 'auto_setup_complete' && loaded && overall === 'setup-needed'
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
      {needsSpeechModel && (
        <p className="flex flex-wrap items-center gap-x-3 text-small">
          {t('localTabSetupNoSpeech')}
          <Button size="sm" onClick={() => open('models')}>
            {t('localTabSetupChoose')}
          </Button>
        </p>
      )}
    </SettingsCard>
  )
}
