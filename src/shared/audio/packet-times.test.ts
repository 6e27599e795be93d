import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { OPUS, recordWebm } from '@test/fixtures/recorded-webm'
import { inBursts, soundSteps } from '@test/fixtures/sound-timing'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { PacketTimes } from './packet-times'

function corrected(file: Buffer, pieceBytes: number): Uint8Array {
  const bytes = Uint8Array.from(file)
  const times = new PacketTimes()
  for (let at = 0; at < bytes.length; at += pieceBytes) times.correct(bytes.subarray(at, at + pieceBytes))
  return bytes
}

test.each([
  { frames: '20 ms', codec: OPUS, stepMs: 20 },
  { frames: '60 ms', codec: [...OPUS, '-frame_duration', '60'], stepMs: 60 },
  { frames: '2.5 ms', codec: [...OPUS, '-application', 'lowdelay', '-frame_duration', '2.5'], stepMs: 2.5 },
])('packets of $frames follow each other, however late they were and wherever the file is cut', ({ codec, stepMs }) => {
  const path = join(temporaryFolder(), 'sound.webm')
  const anHourAsleep = '3600000*gte(N\\,200)'
  const recorded = inBursts(recordWebm(['sine=duration=14'], codec), anHourAsleep)
  for (const pieceBytes of [1, 997, recorded.length]) {
    writeFileSync(path, corrected(recorded, pieceBytes))
    const steps = soundSteps(path)
    expect(steps.length).toBeGreaterThan(14_000 / stepMs - 2)
    expect(steps.filter((step) => Math.abs(step - stepMs) > 1)).toEqual([])
  }
})

test('a cluster with more sound than its blocks can count stays in order', () => {
  const start = Buffer.from('1a45dfa3801f43b67501ffffffffffffffe78100', 'hex')
  const packetOf60Ms = Buffer.from('a386810000801800', 'hex')
  const bytes = corrected(Buffer.concat([start, ...Array.from({ length: 600 }, () => packetOf60Ms)]), 997)
  const lastTime = Buffer.from(bytes).readInt16BE(bytes.length - packetOf60Ms.length + 3)
  expect(lastTime).toBe(32_767)
})

test('what is no WebM stays as it is', () => {
  const text = Buffer.from('the first second '.repeat(50))
  expect(Buffer.from(corrected(text, 7)).equals(text)).toBe(true)
})
