/*
 * Switches hardware acceleration on or off and offers a restart while the saved choice differs
 * from what this session runs with. The state is read over the desktop bridge into the query
 * cache, and a successful save puts the bridge's answer into the same entry, so the switch and the
 * restart banner follow without a second read.
 */
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { Switch } from '@renderer/components/ui/Switch'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryClient } from '@renderer/lib/query-client'
import { useQuery } from '@tanstack/react-query'
import { SettingsCard } from '../SettingsCard'
import { recordingSettingsWords } from './words'

const QUERY_KEY = ['hardware-acceleration']

export function HardwareAccelerationCard() {
  const { t } = useT(recordingSettingsWords)
  const { data: info, isError } = useQuery({
    queryKey: QUERY_KEY,
    queryFn: () => desktop.system.getHardwareAcceleration(),
    staleTime: 0,
    gcTime: 0,
    retry: false,
  })
  const [change, isSaving] = useBusyAction(async (isEnabled: boolean) => {
    try {
      // The cache is written after the save has succeeded. If the save throws, the old state stays
      // and the switch remains where it was.
      queryClient.setQueryData(QUERY_KEY, await desktop.system.setHardwareAcceleration(isEnabled))
    } catch (error) {
      console.warn('[Settings] hardware acceleration not saved:', error)
      notify('error', t('settingsGpuSaveFailed'))
    }
  })
  const [restart, isRestarting] = useBusyAction(async () => {
    try {
      await desktop.app.relaunch()
    } catch (error) {
      console.warn('[Settings] restart failed:', error)
      notify('error', t('settingsGpuRestartFailed'))
    }
  })
  // Without an answer there is nothing true to show, so the whole card goes. This has to stay
  // below the hooks, which React needs to be called in the same order on each render.
  if (isError) return null

  const title = t('settingsGpu')
  // While info is missing, the switch is on but disabled, and both sides of the banner check are
  // undefined, so no banner appears. With enabled false and enabledThisSession true it does, and
  // switching back on removes it again.
  return (
    <SettingsCard
      title={title}
      note={t('settingsGpuNote')}
      control={
        <Switch
          aria-label={title}
          disabled={!info || isSaving}
          checked={info?.enabled ?? true}
          onCheckedChange={change}
        />
      }
    >
      {info ? (
        <p className="text-small text-tx2">{t('settingsGpuInUse', { gpuInUse: info.gpuInUse })}</p>
      ) : (
        <Skeleton className="h-4.5" />
      )}
      {info?.enabled !== info?.enabledThisSession && (
        <NotificationBanner
          intent="info"
          title={t('settingsGpuAfterRestart')}
          action={{ label: t('settingsGpuRestart'), onClick: restart, loading: isRestarting }}
        />
      )}
    </SettingsCard>
  )
}
