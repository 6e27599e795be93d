/*
 * Pins the rules that take a meeting's video from its recording to its attachment: which step
 * comes next, which ids point to a recording on this computer, how long links last, and how files
 * and editor paths are named. Cases that need a link start from one ready cloud link and override
 * just what they test. The storage case passes its own clock values, so the expiry limit is hit
 * exactly without fake timers.
 */
import { asStagingId } from '@shared/ids'
import { expect, test } from 'vitest'
import {
  FINISHED_LINK_TTL_MS,
  linkStateAtLaunch,
  listMeetingVideoLinks,
  localStagingIdOf,
  type MeetingVideoLink,
  meetingVideoEditorPath,
  meetingVideoFileName,
  meetingVideoLinkFor,
  meetingVideoLinkForTranscript,
  nextAttachStep,
  putMeetingVideoLink,
  removeMeetingVideoLink,
  updateMeetingVideoLink,
} from './links'

function linkOf(changes: Partial<MeetingVideoLink> = {}): MeetingVideoLink {
  return {
    meetingSessionId: 'm1',
    screenSessionId: 's1',
    engine: 'cloud',
    streamingSessionId: null,
    title: '',
    state: 'ready',
    mediaId: null,
    transcriptId: null,
    createdAt: 1,
    updatedAt: 1,
    ...changes,
  }
}

const LOCAL = { engine: 'local', transcriptId: 'local-staging:3d4d-7c9b' } as const

// State is judged before engine, so an unfinished video waits even when its media id is known.
// `kept-local` ends the work for a cloud meeting but not for a local one, which is done only once
// `localAttach` is set.
test.each<[Partial<MeetingVideoLink>, ReturnType<typeof nextAttachStep>]>([
  [{}, 'wait-save'],
  [{ mediaId: 'media-1' }, 'enqueue'],
  [{ mediaId: 'media-1', state: 'queued' }, 'done'],
  [{ mediaId: 'media-1', state: 'kept-local' }, 'done'],
  [{ mediaId: 'media-1', state: 'editing' }, 'wait-video'],
  [{ engine: 'local' }, 'wait-save'],
  [LOCAL, 'attach-local'],
  [{ ...LOCAL, state: 'kept-local' }, 'attach-local'],
  [{ ...LOCAL, localAttach: 'skipped' }, 'done'],
])('the next step of a video with %j is %s', (changes, step) => {
  expect(nextAttachStep(linkOf(changes))).toBe(step)
})

test('only a safe id of a meeting kept here is read', () => {
  const read = (changes: Partial<MeetingVideoLink>) => localStagingIdOf(linkOf(changes))
  expect(read(LOCAL)).toBe('3d4d-7c9b')
  // Without a transcript id the media id is read instead, and its prefix may end in a dash as well
  // as a colon.
  expect(read({ engine: 'local', mediaId: 'local-3d4d' })).toBe(asStagingId('3d4d'))
  // Dots and slashes are outside the allowed characters, so an id that could climb out of a folder
  // gives null.
  expect(read({ engine: 'local', transcriptId: 'local-staging:../x' })).toBeNull()
  expect(read({ ...LOCAL, engine: 'cloud' })).toBeNull()
})

test('links are kept by meeting, and forgotten 30 days after their work is done', () => {
  localStorage.clear()
  // An update never creates a link.
  expect(updateMeetingVideoLink('m1', { state: 'ready' })).toBeNull()
  putMeetingVideoLink(linkOf({ state: 'editing' }), 10)
  putMeetingVideoLink(linkOf({ meetingSessionId: 'm2', screenSessionId: 's2', ...LOCAL }), 20)
  updateMeetingVideoLink('m1', { state: 'queued' }, 30)
  expect(meetingVideoLinkFor('m1')).toMatchObject({ state: 'queued', updatedAt: 30 })
  // The page's `local:` form finds the stored `local-staging:` one, because both prefixes are
  // stripped before comparing.
  expect(meetingVideoLinkForTranscript('local:3d4d-7c9b')?.meetingSessionId).toBe('m2')

  // Every write prunes the whole list. `m1` was stamped 30, so at 31 + TTL its age is TTL + 1 and
  // it goes, while `m2` is stamped anew by this same write and stays.
  updateMeetingVideoLink('m2', { state: 'failed' }, 31 + FINISHED_LINK_TTL_MS)
  expect(listMeetingVideoLinks().map(({ meetingSessionId }) => meetingSessionId)).toEqual(['m2'])
  // Still listed, but a failed link is not offered to a page.
  expect(meetingVideoLinkForTranscript('local:3d4d-7c9b')).toBeNull()
  removeMeetingVideoLink('m2')
  expect(listMeetingVideoLinks()).toEqual([])
})

test('a video is named after its meeting, and opens in the editor beside it', () => {
  const webm = { mp4Path: null, tempWebmPath: '/t/recording.WEBM', mimeType: null }
  expect([
    meetingVideoFileName('Weekly sync', { ...webm, mp4Path: '/t/a.MP4' }),
    meetingVideoFileName('Q3: plan / review', webm),
    meetingVideoFileName(' ', { mp4Path: null, tempWebmPath: '', mimeType: 'video/webm;codecs=vp9' }),
  ]).toEqual(['Weekly sync.mp4', 'Q3 plan review.webm', 'Screen.webm'])
  // The slash is encoded, so the id stays one segment of the path.
  expect(meetingVideoEditorPath('a/b', 'ms 1')).toBe('/screen-editor/a%2Fb?meeting=ms%201')
  expect((['editing', 'kept-local'] as const).map(linkStateAtLaunch)).toEqual(['ready', 'kept-local'])
})
