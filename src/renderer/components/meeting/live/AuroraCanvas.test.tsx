import { render } from '@test/pages/render'
import { expect, onTestFinished, test, vi } from 'vitest'
import { AuroraCanvas } from './AuroraCanvas'

test('light is drawn while there is sound, and never without a graphics card', async () => {
  onTestFinished(() => void vi.restoreAllMocks())
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValueOnce(null)
  const readWithoutCard = vi.fn(() => 0.2)
  render(<AuroraCanvas readLevel={readWithoutCard} />)

  const draw = vi.spyOn(WebGL2RenderingContext.prototype, 'drawArrays')
  const readLevel = vi.fn(() => 0.2)
  render(<AuroraCanvas readLevel={readLevel} />)
  await expect.poll(() => draw.mock.calls.length).toBeGreaterThan(3)
  expect(readWithoutCard).not.toHaveBeenCalled()

  readLevel.mockReturnValue(0)
  const isStill = async () => {
    const [drawn, read] = [draw.mock.calls.length, readLevel.mock.calls.length]
    await expect.poll(() => readLevel.mock.calls.length).toBeGreaterThan(read + 1)
    return draw.mock.calls.length === drawn
  }
  await expect.poll(isStill).toBe(true)
})
