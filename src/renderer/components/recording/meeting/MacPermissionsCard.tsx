/*
 * Shows what is still to be done before macOS lets the app capture the microphone and the screen.
 * The statuses are read on mount and whenever the window gains focus, and each one selects a step
 * with its text and action, or null once granted. Nothing is drawn until a read has succeeded or
 * when both steps are null; if only one is missing, the other is listed as done.
 */
import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { type CapturePermissions, readStatuses } from '@renderer/lib/audio/permissions'
import { desktop, launchValues, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { CircleCheck, type LucideIcon, Mic, MonitorSpeaker } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { microphoneWords } from './words'

interface Step {
  detail: string
  action: string
  run(): Promise<unknown>
}

/** On macOS, while a permission that meetings need is missing. */
export function MacPermissionsCard() {
  const { t } = useT(microphoneWords)
  const [statuses, setStatuses] = useState<CapturePermissions | null>(null)
  // Kept stable because the effect depends on it: a new function at each render would read again,
  // set the state and render again. On other platforms nothing is read, so statuses stays null.
  const refresh = useCallback(() => {
    if (launchValues.platform === 'darwin') readStatuses().then(setStatuses, logFailure('[Permissions] not read:'))
  }, [])
  useEffect(refresh, [refresh])
  // The person comes back from System Settings.
  useWindowEvent('focus', refresh)
  // Has to stand after the hooks, which must run in the same order at each render.
  if (!statuses) return null

  const { system, app } = desktop
  const action = t('macOpenSettings')
  const microphoneSteps = {
    ask: {
      detail: t('macMicAskDetail'),
      action: t('macMicAllow'),
      // Reads the statuses again after the answer, so the row does not have to wait for the next
      // focus.
      run: () => system.requestMediaAccess().then(refresh),
    },
    open: { detail: t('macMicDeniedDetail'), action, run: () => system.openPrivacySettings('microphone') },
  }
  // A null step means granted. For "needs-restart" the button relaunches the app instead of
  // opening the settings.
  const screenStep = {
    granted: null,
    missing: { detail: t('macScreenDetail'), action, run: () => system.openPrivacySettings('screen') },
    'needs-restart': { detail: t('macScreenRestartDetail'), action: t('macRestart'), run: () => app.relaunch() },
  }[statuses.screen]
  // Only "not-determined" leads to the system's own question, which macOS does not repeat after a
  // refusal. Any other status that is not granted leads to the settings.
  const microphoneStep =
    statuses.microphone === 'granted'
      ? null
      : microphoneSteps[statuses.microphone === 'not-determined' ? 'ask' : 'open']
  if (!microphoneStep && !screenStep) return null

  return (
    <Card>
      <h2 className="font-strong text-head">{t('macPermissionsTitle')}</h2>
      <ul className="mt-3 grid gap-3">
        <PermissionRow icon={Mic} title={t('macMicTitle')} step={microphoneStep} />
        <PermissionRow icon={MonitorSpeaker} title={t('macScreenTitle')} step={screenStep} />
      </ul>
    </Card>
  )
}

/** Without a step the permission is given. */
function PermissionRow({ icon: Icon, title, step }: { icon: LucideIcon; title: string; step: Step | null }) {
  const { t } = useT(microphoneWords)
  // A failed action is only logged, and the row keeps its button for another try.
  return (
    <li className="flex flex-wrap items-center gap-3">
      {step ? <Icon className="size-4.5 text-acctx" /> : <CircleCheck className="size-4.5 text-ok" />}
      <div className="min-w-0 flex-1 basis-48">
        <p className="font-label">{title}</p>
        <p className="text-pretty text-small text-tx2">{step?.detail ?? t('macPermissionDone')}</p>
      </div>
      {step && <Button onClick={() => step.run().catch(logFailure('[Permissions] failed:'))}>{step.action}</Button>}
    </li>
  )
}
