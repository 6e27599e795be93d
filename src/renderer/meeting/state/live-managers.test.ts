/*
 * Checks that the controls drive the picked manager, unless only the other one is both capturing
 * and free of a meeting.
 */
import { expect, test } from 'vitest'
import { resolveLiveControlManager } from './live-managers'

// In the last row both record and cloud is picked, but the meeting owns cloud, so offline is
// driven.
test.each([
  ['idle', 'idle', 'offline', null, 'offline'],
  ['idle', 'paused', 'cloud', null, 'offline'],
  ['connecting', 'complete', 'offline', null, 'cloud'],
  ['recording', 'recording', 'offline', null, 'offline'],
  ['idle', 'recording', 'cloud', 'offline', 'cloud'],
  ['recording', 'idle', 'offline', 'cloud', 'offline'],
  ['recording', 'recording', 'cloud', 'cloud', 'offline'],
] as const)(
  'cloud %s, this computer %s, pick %s, meeting on %s: the live controls drive %s',
  (cloudStatus, offlineStatus, picked, meeting, driven) => {
    const ownership = { meetingActive: meeting !== null, meetingManager: meeting ?? 'cloud' }
    expect(resolveLiveControlManager({ cloudStatus, offlineStatus, picked, ...ownership })).toBe(driven)
  },
)
