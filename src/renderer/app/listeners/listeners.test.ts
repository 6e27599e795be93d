/*
 * Tests two listener hooks by pushing events from a fake desktop, as the main process would send
 * them. The recording shortcut is judged by the address it leads to and by the requests to focus
 * the owner. The runs on this computer are judged by their stores and by which cached queries have
 * become stale.
 */
import { offlineChapters } from '@bridge/namespaces/offline/chapters'
import { offlineHub } from '@bridge/namespaces/offline/hub'
import { type RecordingKind, recording } from '@bridge/namespaces/recording'
import { hotkeyToggleRecording } from '@bridge/namespaces/tray'
import { useLocalChaptersStore, useOfflineEnrichStore } from '@renderer/lib/local-mode/local-runs'
import { queryClient } from '@renderer/lib/query-client'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { asStagingId } from '@shared/ids'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { renderHook } from '@test/pages/render'
import { useLocation } from 'react-router'
import { expect, test } from 'vitest'
import { useLocalRunRefresh } from './use-local-run-refresh'
import { useMainProcessCommands } from './use-main-process-commands'

const STAGING_ID = asStagingId('a')

// With nothing recording, a signed-in user gets the quick note address and a signed-out one the
// plain meeting page. A meeting owned here leads back to its page, and a recording owned elsewhere
// leaves the address at '/' and asks its owner for focus.
test.each<{ kind: RecordingKind; isOwner: boolean; userId?: null; address: string; focusRequests: number }>([
  { kind: 'none', isOwner: false, userId: null, address: '/record?tab=meeting', focusRequests: 0 },
  { kind: 'none', isOwner: false, address: '/record?tab=meeting&quicknote=true', focusRequests: 0 },
  { kind: 'meeting', isOwner: true, address: '/record?tab=meeting&reattach=1', focusRequests: 0 },
  { kind: 'live', isOwner: false, address: '/', focusRequests: 1 },
])('the recording shortcut during $kind, here: $isOwner', async ({ kind, isOwner, userId = 'mara', ...expected }) => {
  // The default 'mara' stands in for a user id that is left out. The null of the first case is
  // kept and means signed out.
  await pushCurrentUserToMain(userId)
  fakeDesktop.handle(recording.getState, () => ({ kind, isOwner, interrupted: null }))
  fakeDesktop.handle(recording.focusOwner, () => ({ focused: true as const }))
  const { result } = renderHook(() => {
    useMainProcessCommands()
    return useLocation()
  })
  fakeDesktop.push(hotkeyToggleRecording)

  // The handler waits for the recording state before it navigates or asks for focus, so the result
  // has to be polled.
  await expect
    .poll(() => ({
      address: result.current.pathname + result.current.search,
      focusRequests: fakeDesktop.callsOf(recording.focusOwner).length,
    }))
    .toEqual(expected)
})

// The three ids are ones under which the same recording may be open. Their entries have no
// observer, so invalidating them marks them as stale without a fetch.
test('a failed summary is remembered and reads nothing again; a good one refreshes its recording under each id', () => {
  const ids = ['local:a', 'local-staging:a', 'id-in-the-account']
  for (const id of ids) queryClient.setQueryData(['transcript', id], {})
  const staleIds = () => ids.filter((id) => queryClient.getQueryState(['transcript', id])?.isInvalidated)
  renderHook(useLocalRunRefresh)

  // The store is updated before the hook returns early on a failure: the run stays under its
  // staging id 'a' with its error, and the cached transcripts stay fresh.
  fakeDesktop.push(offlineHub.onAutoEnhanceComplete, { clientStagingId: STAGING_ID, ok: false, error: 'empty_output' })
  expect(useOfflineEnrichStore.getState().runs.a).toMatchObject({ state: 'failed', error: 'empty_output' })
  expect(staleIds()).toEqual([])

  // Success removes the earlier failure from the store and marks all three entries as stale,
  // though the event names just the staging id.
  fakeDesktop.push(offlineHub.onAutoEnhanceComplete, { clientStagingId: STAGING_ID, ok: true })
  expect(useOfflineEnrichStore.getState().runs).toEqual({})
  expect(staleIds()).toEqual(ids)
})

// The completion says ok: false, but its code CANCELLED removes the running entry instead of
// turning it into a failed one.
test('cancelled chapters are no failure', () => {
  renderHook(useLocalRunRefresh)
  fakeDesktop.push(offlineChapters.onStart, { clientStagingId: STAGING_ID })
  expect(useLocalChaptersStore.getState().runs).toEqual({ a: { state: 'running' } })
  fakeDesktop.push(offlineChapters.onComplete, { clientStagingId: STAGING_ID, ok: false, code: 'CANCELLED', error: '' })
  expect(useLocalChaptersStore.getState().runs).toEqual({})
})
