import { mediaAddress } from '@shared/recordings/media-address'
import { expect, test } from 'vitest'
import { isLocalMediaAddress } from './address'
import { isSupported } from './supported-files'

test('an id cannot leave its place in a media address, and a changed file gets another address', () => {
  const address = mediaAddress({ kind: 'staging-shot', stagingId: '../a', shotId: 'b?c' }, 2)
  expect(address).toBe('/media/staging-shot/..%2Fa/b%3Fc?v=2')
  expect([address, new URL(address, location.href).href].every(isLocalMediaAddress)).toBe(true)
  expect(isLocalMediaAddress('https://example.com/media/a')).toBe(false)
})

test.each([
  ['talk.MKV', '', true],
  ['no extension', 'audio/x-m4a', true],
  ['talk.mp3.pdf', 'application/pdf', false],
  ['mp3', '', false],
])('%s of the type %j can be transcribed: %s', (name, type, expected) => {
  expect(isSupported({ name, type })).toBe(expected)
})
