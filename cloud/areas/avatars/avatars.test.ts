import type { AvatarUploadReply } from '@shared/cloud/account'
import { startTestCloud } from '@test/fixtures/cloud'
import { expect, test } from 'vitest'

const PICTURE = Buffer.from('a picture')
const REQUEST = { fileName: 'me.png', contentType: 'image/png', sizeBytes: PICTURE.length }

test('a picture that was uploaded shows in the profile, and only its owner can put it there', async () => {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const { uploadUrl, key } = (await cloud.call(mara, 'POST', '/profiles/me/avatar-upload-url', REQUEST))
    .body as AvatarUploadReply
  expect((await cloud.call(mara, 'PATCH', '/profiles/me/avatar', { key })).status).toBe(404)

  const sent = await fetch(uploadUrl, { method: 'PUT', body: PICTURE, headers: { 'Content-Type': 'image/png' } })
  expect(sent.status).toBe(200)
  expect((await cloud.call(jonas, 'PATCH', '/profiles/me/avatar', { key })).status).toBe(404)
  expect((await cloud.call(mara, 'PATCH', '/profiles/me/avatar', { key })).status).toBe(200)
  expect((await cloud.call(mara, 'GET', '/profiles/me')).body).toMatchObject({
    profile: { avatar_url: `data:image/png;base64,${PICTURE.toString('base64')}` },
  })
})

test.each([{ contentType: 'image/svg+xml' }, { contentType: 'text/html' }, { sizeBytes: 50_000_000 }])(
  'a picture with %j is refused',
  async (change) => {
    const cloud = await startTestCloud()
    const request = { ...REQUEST, ...change }
    const reply = await cloud.call(await cloud.createAccount(), 'POST', '/profiles/me/avatar-upload-url', request)
    expect(reply.status).toBe(400)
  },
)
