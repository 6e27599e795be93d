import { find } from '@bridge/namespaces/find'
import { serve } from '@main/serve'
import type { FindResult } from '@shared/find-result'
import { isNonEmptyText, isRecord } from '@shared/json'
import type { ShellPage } from '@shell/api'
import { safeSend } from '../push'

const MAX_FIND_LENGTH = 1000

export function serveFind(): void {
  const searching = new WeakSet<ShellPage>()
  serve(find, {
    start: (page, request) => {
      if (!isRecord(request) || !isNonEmptyText(request.text) || request.text.length > MAX_FIND_LENGTH) {
        page.stopFindInPage()
        return null
      }
      if (!searching.has(page)) {
        searching.add(page)
        page.on('found-in-page', (result) =>
          safeSend(page, find.onResult, toFindInPageResult(result, page.getZoomFactor())),
        )
      }
      return page.findInPage(request.text, { forward: request.forward !== false, findNext: request.findNext === true })
    },
    stop: (page) => page.stopFindInPage(),
  })
}

/** In the units of the page, which knows nothing of its zoom. */
function toFindInPageResult(result: FindResult, zoomFactor: number): FindResult {
  if (!result.selectionArea) return result
  const { x, y, width, height } = result.selectionArea
  const selectionArea = { x: x / zoomFactor, y: y / zoomFactor, width: width / zoomFactor, height: height / zoomFactor }
  return { ...result, selectionArea }
}
