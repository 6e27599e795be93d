import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'

test('the people of a meeting are those invited with an address, without rooms, and only for its readers', async () => {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const attendeeNames = ['"Ann Berg" <Ann@x.example>', 'bo@x.example', 'Meeting room <r1@x.example>', 'Cy']
  const [{ id = '' } = {}] = seedTranscripts(cloud, mara, [{ attendeeNames }])
  const path = `/people/in-recording/${id}`
  expect((await cloud.call(mara, 'GET', path)).body).toEqual({
    transcriptId: id,
    people: [
      { name: 'Ann Berg', email: 'ann@x.example' },
      { name: null, email: 'bo@x.example' },
    ],
  })
  expect((await cloud.call(jonas, 'GET', path)).status).toBe(404)
})
