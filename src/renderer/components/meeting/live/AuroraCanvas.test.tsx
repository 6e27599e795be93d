import { render } from '@test/pages/render'
import { afterEach, expect, test, vi } from 'vitest'
import { AuroraCanvas } from './AuroraCanvas'

afterEach(() => void vi.restoreAllMocks())

test('light is drawn while there is sound, and the graphics card is free afterwards', async () => {
  const draw = vi.spyOn(WebGL2RenderingContext.prototype, 'drawArrays')
  const readLevel = vi.fn(() => 0.2)
  const { container, unmount } = render(<AuroraCanvas readLevel={readLevel} />)
  await expect.poll(() => draw.mock.calls.length).toBeGreaterThan(3)
  expect(container.querySelector('[data-fallback]')).toBeNull()

  readLevel.mockReturnValue(0)
  const isStill = async () => {
    const [drawn, read] = [draw.mock.calls.length, readLevel.mock.calls.length]
    await expect.poll(() => readLevel.mock.calls.length).toBeGreaterThan(read + 1)
    return draw.mock.calls.length === drawn
  }
  await expect.poll(isStill).toBe(true)

  const context = container.querySelector('canvas')?.getContext('webgl2')
  unmount()
  await expect.poll(() => context?.isContextLost()).toBe(true)
})

test.each([
  ['there is no graphics card', () => vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValueOnce(null)],
  [
    'its driver fails',
    () =>
      vi.spyOn(WebGL2RenderingContext.prototype, 'linkProgram').mockImplementationOnce(() => {
        throw new Error('The driver has gone')
      }),
  ],
])('the light stands still when %s, and the meeting goes on', (_, breakGraphics) => {
  breakGraphics()
  const readLevel = vi.fn(() => 0.2)
  const { container } = render(
    <main>
      <AuroraCanvas readLevel={readLevel} />
      The meeting
    </main>,
  )
  expect(container.querySelector('main > [data-fallback]')).not.toBeNull()
  expect(container.textContent).toBe('The meeting')
  expect(readLevel).not.toHaveBeenCalled()
})
