/*
 * Answers a player that could not load a recording, by handing out a copy in a format of our own
 * choosing. The request first passes the access checks for the transcript and its media, then goes
 * to the `AudioPreparer`, whose three states become the three replies. The client repeats the same
 * request until the copy is ready or has failed.
 */
import { userRouter } from '@cloud/areas/account/user-router'
import { requireReadableMedia } from '@cloud/areas/media/media'
import { objectReadUrl } from '@cloud/areas/storage/addresses'
import { requireTranscript } from '@cloud/areas/transcripts/access'
import { readBody } from '@cloud/http/input'
import type { PreparedAudio } from '@shared/cloud/prepared-audio'
import * as z from 'zod'
import { type AudioPreparer, PLAYABLE_AUDIO_TYPE } from './playable-audio'

const request = { reason: z.literal('load_failed'), errorCode: z.int().optional() }

export function playbackRoutes(preparer: AudioPreparer) {
  return userRouter()
    .get('/playback/recent', (c) => {
      // The application keeps such places on its own computer, and no other program of ours reports any.
      return c.json({ items: [] })
    })

    .post('/transcripts/:id/prepare-audio', async (c) => {
      await readBody(c, request)
      const transcript = requireTranscript(c, c.req.param('id'))
      const media = requireReadableMedia(c.var.store, c.var.user.id, transcript.mediaId)
      // Told apart from a failed encoding, since `prepare` would report both as "failed".
      if (!media.file) return c.json<PreparedAudio>({ status: 'failed', error: 'no_audio_stored' })

      // The owner gets the whole recording, anybody else only what the trim keeps. The two are
      // separate copies with separate progress.
      const audio = preparer.prepare(media, transcript.duration, transcript.isOwner ? null : transcript.trim)
      // The preparer forgets a failure once told, so asking again starts a new attempt.
      if (audio.state === 'failed') return c.json<PreparedAudio>({ status: 'failed', error: 'audio_not_readable' })
      if (audio.state === 'running') return c.json<PreparedAudio>({ status: 'preparing', etaSec: audio.etaSec })
      return c.json<PreparedAudio>({
        status: 'ready',
        audioPresignedUrl: objectReadUrl(c, audio.key, PLAYABLE_AUDIO_TYPE),
        storagePath: audio.key,
      })
    })
}
