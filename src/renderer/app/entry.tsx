import { QueryClientProvider } from '@tanstack/react-query'
import { type ComponentType, lazy, StrictMode, Suspense } from 'react'
import { createRoot } from 'react-dom/client'
import { HashRouter, Route, Routes } from 'react-router'
import { queryClient } from '@renderer/lib/query-client'

const files = import.meta.glob<{ default: ComponentType }>('../pages/*/{SignIn,Settings,Kit,Library}Page.tsx')
const page = (name: string) => {
  const load = files[`../pages/${name}Page.tsx`]
  const Page = load ? lazy(load) : () => null
  return <Page />
}

createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <QueryClientProvider client={queryClient}>
      <HashRouter>
        <main className="@container/page fixed inset-0 flex flex-col bg-bg text-tx text-ui [--gutter:32px]">
          <Suspense>
            <Routes>
              <Route path="/sign-in" element={page('sign-in/SignIn')} />
              <Route path="/settings" element={page('settings/Settings')} />
              <Route path="/kit" element={page('kit/Kit')} />
              <Route path="/transcripts" element={page('library/Library')} />
            </Routes>
          </Suspense>
        </main>
      </HashRouter>
    </QueryClientProvider>
  </StrictMode>,
)
