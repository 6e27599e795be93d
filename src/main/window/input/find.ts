/*
 * Runs text searches in a page at that page's request and sends the results back to it, with the
 * matched area converted from zoomed units to the page's own.
 */
import { find } from '@bridge/namespaces/find'
import * as schemas from '@bridge/schemas/find'
import { serve } from '@main/serve'
import type { FindResult } from '@shared/find-result'
import type { ShellPage } from '@shell/api'
import { safeSend } from '../push'

export function serveFind(): void {
  const searching = new WeakSet<ShellPage>()
  serve(find, {
    start: {
      args: [schemas.search],
      run: (page, { text, ...options }) => {
        // The listener stays on the page between searches, so it is added on the first one only; a
        // second would send every result twice.
        if (!searching.has(page)) {
          searching.add(page)
          page.on('found-in-page', (result) =>
            safeSend(page, find.onResult, toFindInPageResult(result, page.getZoomFactor())),
          )
        }
        return page.findInPage(text, options)
      },
      refuse: (page) => {
        page.stopFindInPage()
        return null
      },
    },
    stop: (page) => page.stopFindInPage(),
  })
}

/** In the units of the page, which knows nothing of its zoom. */
function toFindInPageResult(result: FindResult, zoomFactor: number): FindResult {
  if (!result.selectionArea) return result
  const { x, y, width, height } = result.selectionArea
  // At a zoom factor of 1.5, an x of 300 becomes 200.
  const selectionArea = { x: x / zoomFactor, y: y / zoomFactor, width: width / zoomFactor, height: height / zoomFactor }
  return { ...result, selectionArea }
}
