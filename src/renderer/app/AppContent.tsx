import { ActivityHosts } from '@renderer/components/activity/ActivityHosts'
import { LocalKeepAskDialog } from '@renderer/components/local-mode/LocalKeepAskDialog'
import { SessionHosts } from '@renderer/components/session/SessionHosts'
import { useAuthStore, useInitializeAuth } from '@renderer/lib/account/auth-store'
import { IS_NOTES_PANEL_WINDOW } from '@renderer/lib/navigation/notes-panel'
import { useUiLanguageSetup } from '@renderer/lib/preferences/ui-language'
import { initUpdateListeners } from '@renderer/lib/updates/store'
import { lazy, Suspense, useEffect } from 'react'
import { DbDamagedBanner, LocalWorkFailedBanner } from './database/RestartBanners'
import { Frame } from './frame/Frame'
import { useLocalRunRefresh } from './listeners/use-local-run-refresh'
import { useMainProcessCommands } from './listeners/use-main-process-commands'
import { AppRoutes } from './routes/AppRoutes'
import { useCachedDataLoader } from './start/cache-seed'

const SaveHosts = lazy(() => import('@renderer/components/meeting/banners/SaveHosts'))

const MeetingHosts = lazy(() => import('@renderer/components/meeting/live/MeetingHosts'))

const ScreenHosts = lazy(() => import('@renderer/components/recording/screen/ScreenHosts'))

const PanelCloseGuard = lazy(() => import('@renderer/components/meeting/window/exit/PanelCloseGuard'))

const FirstRunOverlays = lazy(() => import('@renderer/components/onboarding/FirstRunOverlays'))

const CalendarAutoRecord = lazy(() => import('@renderer/components/meeting/auto-record/CalendarAutoRecord'))

const DbRecoveryDialog = lazy(() => import('./database/DbRecoveryDialog'))

const OverlayHost = lazy(() => import('./listeners/OverlayHost'))

/** Everything inside the router: what listens for the whole window, the frame, and the page in it. */
export function AppContent() {
  useInitializeAuth()
  const userId = useAuthStore((auth) => auth.user?.id)
  useUiLanguageSetup(useAuthStore((auth) => (auth.isInitialized ? (auth.user?.id ?? null) : undefined)))
  useCachedDataLoader()
  useLocalRunRefresh()
  useMainProcessCommands()
  useEffect(() => void initUpdateListeners(), [])

  return (
    <>
      <Frame
        banners={
          <>
            <Suspense>{userId && <MeetingHosts key={userId} />}</Suspense>
            <Suspense>{userId && <ScreenHosts />}</Suspense>
            <Suspense>{userId && !IS_NOTES_PANEL_WINDOW && <CalendarAutoRecord key={userId} />}</Suspense>
            <DbDamagedBanner />
            <LocalWorkFailedBanner />
            <SessionHosts />
            <Suspense>{userId && <SaveHosts key={userId} />}</Suspense>
          </>
        }
      >
        <AppRoutes />
      </Frame>
      <ActivityHosts />
      <LocalKeepAskDialog />
      <Suspense>
        <DbRecoveryDialog />
      </Suspense>
      <Suspense>{userId && !IS_NOTES_PANEL_WINDOW && <FirstRunOverlays key={userId} />}</Suspense>
      <Suspense>{IS_NOTES_PANEL_WINDOW ? <PanelCloseGuard /> : <OverlayHost />}</Suspense>
    </>
  )
}
