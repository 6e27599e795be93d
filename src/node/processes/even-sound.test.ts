import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { OPUS, recordWebm } from '@test/fixtures/recorded-webm'
import { inBursts, soundSteps } from '@test/fixtures/sound-timing'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { COPY_EVENLY } from './even-sound'

const sum = (steps: number[]) => steps.reduce((total, step) => total + step, 0)

test('sound that a pause has left a little late is in step again soon, without an audible jump', () => {
  const folder = temporaryFolder()
  const [recorded, even] = [join(folder, 'recorded.webm'), join(folder, 'even.webm')]
  writeFileSync(recorded, inBursts(recordWebm(['sine=duration=12'], OPUS), '60*gte(N\\,150)'))
  execFileSync('ffmpeg', ['-v', 'error', '-i', recorded, '-c', 'copy', ...COPY_EVENLY, even])

  const steps = soundSteps(even)
  expect(Math.abs(sum(steps) - sum(soundSteps(recorded)))).toBeLessThan(25)
  expect([Math.min(...steps), Math.max(...steps)]).toEqual([expect.toSatisfy((step) => step >= 19), 21])
})
