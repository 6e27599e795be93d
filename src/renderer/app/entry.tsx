/** The one script of every window. Its kind decides what is started and drawn. */

import { paintStoredAppearance } from '@renderer/lib/appearance'
import { initUiLanguage, UiDirection } from '@renderer/lib/i18n'
import { queryClient } from '@renderer/lib/query-client'
import { QueryClientProvider } from '@tanstack/react-query'
import { type ComponentType, lazy, StrictMode, Suspense } from 'react'
import { createRoot } from 'react-dom/client'
import { App } from './App'
import { startPageServices } from './start/services'
import { type WindowKind, windowKindOf } from './window-kind'

const ROOTS: Record<WindowKind, ComponentType> = {
  main: App,
  'floating-recorder': lazy(() => import('@renderer/pages/floating-recorder/FloatingRecorderRoot')),
  'live-captions': lazy(() => import('@renderer/pages/live-captions/LiveCaptionsRoot')),
}

const kind = windowKindOf(location.hash)

paintStoredAppearance()
if (kind === 'main') startPageServices()
// The first paint is in the person's language.
void initUiLanguage().then(() => mount(ROOTS[kind]))

function mount(Root: ComponentType): void {
  createRoot(document.getElementById('root') as HTMLElement).render(
    <StrictMode>
      <QueryClientProvider client={queryClient}>
        <UiDirection>
          <Suspense>
            <Root />
          </Suspense>
        </UiDirection>
      </QueryClientProvider>
    </StrictMode>,
  )
}
