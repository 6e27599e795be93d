import { useT } from '@renderer/lib/i18n'
import { screenRecording } from '@renderer/lib/screen/session/screen-recording'
import { useRememberedToggle } from '@renderer/lib/screen/shots/preferences'
import { SwitchLine } from '../SwitchLine'
import { screenTabWords } from './words'

/** The switch also works while a recording runs. */
export function AutoShotsSwitch() {
  const { t } = useT(screenTabWords)
  const [isOn, setOn] = useRememberedToggle('auto')
  function change(next: boolean) {
    setOn(next)
    screenRecording.setAutoShots(next)
  }
  return <SwitchLine label={t('screenOptionAutoShotsNote')} checked={isOn} onChange={change} />
}
