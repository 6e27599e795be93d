import { launchValues } from '@renderer/lib/desktop'
import { MAX_BREADCRUMBS } from '@shared/breadcrumb'
import { expect, test } from 'vitest'
import { captureFriendlyErrorEvent, logFriendlyError } from './log'
import {
  getErrorReports,
  initSentryRenderer,
  isCrashReportingEnabledInRenderer,
  noteCrashReportingChoice,
  setSentryRendererUser,
} from './reporting'
import { errorWords } from './words'

const reportFailure = () => captureFriendlyErrorEvent('Failed to fetch', 'upload', 'save', { part: 3, size: null })

// One test, because the client starts once per page.
test('reports need consent, and carry the newest breadcrumbs of their own user only', () => {
  launchValues.crashReportsEnabled = false
  expect(initSentryRenderer()).toBe(false)
  reportFailure()
  expect(getErrorReports()).toEqual([])

  launchValues.crashReportsEnabled = true
  expect(initSentryRenderer()).toBe(true)
  setSentryRendererUser('mara')
  for (let step = 1; step <= 150; step++) logFriendlyError('Failed to fetch', 'upload', `step ${step}`)
  reportFailure()
  setSentryRendererUser('jonas')
  reportFailure()

  const [first, second] = getErrorReports()
  expect(first).toMatchObject({ message: errorWords.messages.networkUpload, userId: 'mara' })
  expect(first?.tags).toEqual({ 'quorvel.path': 'save', 'quorvel.context': 'upload', part: '3' })
  expect([first?.breadcrumbs.length, first?.breadcrumbs.at(-1)?.message]).toEqual([MAX_BREADCRUMBS, 'step 150'])
  expect(second).toMatchObject({ userId: 'jonas', breadcrumbs: [] })

  noteCrashReportingChoice(false)
  reportFailure()
  expect([isCrashReportingEnabledInRenderer(), getErrorReports()]).toEqual([false, []])
})
