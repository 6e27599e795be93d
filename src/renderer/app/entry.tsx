/** The one script of every window. Its kind decides what is started and drawn. */

import { WindowErrorBoundary } from '@renderer/components/page/WindowErrorBoundary'
import { paintStoredAppearance } from '@renderer/lib/appearance'
import { initUiLanguage, UiDirection } from '@renderer/lib/i18n'
import { queryClient } from '@renderer/lib/query-client'
import { QueryClientProvider } from '@tanstack/react-query'
import { type ComponentType, lazy, StrictMode, Suspense } from 'react'
import { createRoot } from 'react-dom/client'
import { App } from './App'
import { startPageServices } from './start/services'
import { IS_FLOATING_RECORDER_WINDOW, IS_LIVE_CAPTIONS_WINDOW } from './window-kind'

const Root = rootOfThisWindow()

paintStoredAppearance()
if (Root === App) startPageServices()
// The first paint is in the person's language.
void initUiLanguage().then(mount)

function rootOfThisWindow(): ComponentType {
  if (IS_FLOATING_RECORDER_WINDOW) return lazy(() => import('@renderer/pages/floating-recorder/FloatingRecorderRoot'))
  if (IS_LIVE_CAPTIONS_WINDOW) return lazy(() => import('@renderer/pages/live-captions/LiveCaptionsRoot'))
  return App
}

function mount(): void {
  createRoot(document.getElementById('root') as HTMLElement).render(
    <StrictMode>
      <QueryClientProvider client={queryClient}>
        <UiDirection>
          <WindowErrorBoundary>
            <Suspense>
              <Root />
            </Suspense>
          </WindowErrorBoundary>
        </UiDirection>
      </QueryClientProvider>
    </StrictMode>,
  )
}
