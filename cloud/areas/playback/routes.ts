import { userRouter } from '@cloud/areas/account/user-router'
import { requireReadableMedia } from '@cloud/areas/media/media'
import { objectReadUrl } from '@cloud/areas/storage/addresses'
import { getTranscript } from '@cloud/areas/transcripts/transcripts'
import { readBody } from '@cloud/http/input'
import { notFound } from '@cloud/http/refusal'
import type { PreparedAudio } from '@shared/cloud/prepared-audio'
import * as z from 'zod'
import { type AudioPreparer, PLAYABLE_AUDIO_TYPE } from './playable-audio'

const request = { reason: z.literal('load_failed'), errorCode: z.int().optional() }

export function playbackRoutes(preparer: AudioPreparer) {
  const routes = userRouter()
  // The application keeps such places on its own computer, and no other program of ours reports any.
  routes.get('/playback/recent', (c) => c.json({ items: [] }))
  return routes.post('/transcripts/:id/prepare-audio', async (c) => {
    await readBody(c, request)
    const { store, user } = c.var
    const transcript = getTranscript(store, user.id, c.req.param('id'))
    if (!transcript) throw notFound('Transcript')
    const media = requireReadableMedia(store, user.id, transcript.mediaId)
    if (!media.file) return c.json<PreparedAudio>({ status: 'failed', error: 'no_audio_stored' })

    const audio = preparer.prepare(media, transcript.duration, transcript.isOwner ? null : transcript.trim)
    if (audio.state === 'failed') return c.json<PreparedAudio>({ status: 'failed', error: 'audio_not_readable' })
    if (audio.state === 'running') return c.json<PreparedAudio>({ status: 'preparing', etaSec: audio.etaSec })
    return c.json<PreparedAudio>({
      status: 'ready',
      audioPresignedUrl: objectReadUrl(c, audio.key, PLAYABLE_AUDIO_TYPE),
      storagePath: audio.key,
    })
  })
}
