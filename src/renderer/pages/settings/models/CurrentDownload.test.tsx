/*
 * Checks in a browser that the download bar ends on the last figure when many updates come faster
 * than it can draw.
 */
import { useEngineStore } from '@renderer/lib/local-mode/engine'
import { useModelStatesStore } from '@renderer/lib/local-mode/model-states'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { CurrentDownload } from './CurrentDownload'
import { localModelCatalog } from './catalog'

function report(percent: number): void {
  // With a total of 100, the bytes equal the percentage, so the bar's value can be compared
  // directly.
  useEngineStore.setState({ installing: { phase: 'downloading', percent, receivedBytes: percent, totalBytes: 100 } })
}

test('a fast download, whose progress arrives in one burst, is shown to its last figure', async () => {
  onTestFinished(() => useEngineStore.setState({ installing: null }))
  report(1)
  const catalog = localModelCatalog({ ...useModelStatesStore.getState(), models: [], hardware: null })
  render(<CurrentDownload catalog={catalog} />)
  await expect.element(page.getByRole('progressbar')).toBeInTheDocument()

  for (let percent = 2; percent < 100; percent++) {
    report(percent)
    // Yields only a microtask, so the updates arrive one by one but with no pause between them.
    await Promise.resolve()
  }
  await expect.element(page.getByRole('progressbar')).toHaveAttribute('aria-valuenow', '99')
})
