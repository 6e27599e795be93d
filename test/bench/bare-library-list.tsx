/*
 * Renders the library's list a second time, outside the application's own tree, in a box that
 * covers the window. The rows come from the transcripts already in the shared query cache, so no
 * loading is timed. The clock runs from the render until a row title is there and painted, and
 * then the box is removed again.
 */
import { LibraryList } from '@renderer/components/library/LibraryList'
import type { Transcript } from '@renderer/lib/library/entries'
import { buildLibraryItems } from '@renderer/lib/library-list/items'
import { DEFAULT_LIBRARY_STATE, filterLibraryItems } from '@renderer/lib/library-list/state'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { QueryClientProvider } from '@tanstack/react-query'
import { createRoot } from 'react-dom/client'
import { MemoryRouter } from 'react-router'

/** The baseline of the library: its virtual list alone, with rows that are ready. Returns how long they took to show. */
export async function timeBareLibraryList(): Promise<number> {
  // The transcripts must be in the cache before the call, because the wait below ends only when a
  // row appears.
  const sources = { transcripts: queryClient.getQueryData<Transcript[]>(queryKeys.transcripts) ?? [], sessions: [] }
  const names = { transcript: ({ fileName }: { fileName: string }) => fileName, session: () => '' }
  const items = filterLibraryItems(buildLibraryItems(sources, names), DEFAULT_LIBRARY_STATE)
  const box = document.body.appendChild(document.createElement('div'))
  box.style.cssText = 'position: fixed; inset: 0; z-index: 99; display: flex; background: white'
  const root = createRoot(box)
  // Lets work that is still pending in the page finish first, so that it does not count towards
  // the list.
  await new Promise((resolve) => requestIdleCallback(resolve))
  const start = performance.now()
  root.render(
    <QueryClientProvider client={queryClient}>
      <MemoryRouter>
        <main className="@container/page flex flex-1 flex-col">
          <LibraryList label="Bare" items={items} layout="list" actions={{ onOpen() {} }} canFile={() => false} />
        </main>
      </MemoryRouter>
    </QueryClientProvider>,
  )
  do await new Promise(requestAnimationFrame)
  while (!box.querySelector('[data-row-title]'))
  // Frame callbacks run before the browser paints. The timer gives that paint a chance to happen
  // before the clock stops.
  await new Promise((resolve) => setTimeout(resolve))
  const time = performance.now() - start
  root.unmount()
  box.remove()
  return time
}
