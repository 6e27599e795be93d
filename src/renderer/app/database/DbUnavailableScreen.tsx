import { Button } from '@renderer/components/ui/Button'
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { Spinner } from '@renderer/components/ui/Spinner'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { applyLook } from '@renderer/lib/appearance'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { initUpdateListeners, useUpdateStore } from '@renderer/lib/updates/store'
import { joinSentences } from '@shared/text/sentences'
import { CircleCheck, RotateCw } from 'lucide-react'
import { useEffect, useLayoutEffect } from 'react'
import { TitleBar } from '../title-bar/TitleBar'
import { databaseWords } from './words'

/** Fills the window when the database could not be opened. Updates still arrive, and one may hold the fix. */
export default function DbUnavailableScreen() {
  const { t } = useT(databaseWords)
  const [restart, isRestarting] = useBusyAction(restartNow)
  useLayoutEffect(() => applyLook('graphite'), [])
  useEffect(() => void initUpdateListeners(), [])

  return (
    <div className="fixed inset-0 flex flex-col bg-bg">
      <TitleBar />
      <main className="m-auto w-full max-w-132 px-6 pb-titlebar">
        <LogoBars size="xl" state="silent" className="h-6" />
        <h1 className="mt-4 font-strong text-title">{t('dbUnavailableTitle')}</h1>
        <p className="mt-2 text-read text-tx2">
          {t('dbUnavailableSafe')}
          <br />
          <Advice />
        </p>
        <div className="mt-7 flex flex-wrap items-center gap-4">
          <Button variant="main" size="lg" loading={isRestarting} onClick={() => restart()}>
            <RotateCw />
            {t('dbUnavailableRestart')}
          </Button>
          <FixStatus />
        </div>
      </main>
    </div>
  )
}

/** A fix is promised only when one is coming, and held out only to a copy that can update itself. */
function Advice() {
  const { t } = useT(databaseWords)
  const { status, supported } = useUpdateStore()
  if (status === 'available' || status === 'downloading' || status === 'ready') return t('dbUnavailableBody')
  return joinSentences(t('dbUnavailableCheck'), supported && t('dbUnavailableIfOurs'))
}

function FixStatus() {
  const { t } = useT(databaseWords)
  const status = useUpdateStore((update) => update.status)
  const words = {
    checking: t('dbUnavailableLooking'),
    available: t('dbUnavailableFetching'),
    downloading: t('dbUnavailableFetching'),
    ready: t('dbUnavailableReady'),
    idle: null,
    error: null,
  }[status]

  return (
    <p role="status" className="flex items-center gap-2 text-small text-tx2">
      {words && (status === 'ready' ? <CircleCheck className="size-3.5 text-ok" /> : <Spinner className="size-3.5" />)}
      {words}
    </p>
  )
}

async function restartNow(): Promise<void> {
  const isInstalling =
    useUpdateStore.getState().status === 'ready' && (await desktop.update.install().catch(() => false))
  if (!isInstalling) await desktop.app.relaunch()
}
