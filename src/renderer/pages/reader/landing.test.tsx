import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import { useAfterStopStore } from '@renderer/meeting/after-stop/store'
import { openRecording } from '@test/pages/reader-page'
import { render } from '@test/pages/render'
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { Reader } from './Reader'

const tab = (name: string) => page.getByRole('tab', { name })

beforeEach(() => {
  const { begin, update } = useAfterStopStore.getState()
  useAfterStopStore.setState({ entries: {} })
  begin({ meetingSessionId: 'm1', engine: 'local', title: 'Budget', durationSec: 600 })
  update('m1', { transcriptId: 'local-staging:a', audio: 'saved' })
})

function open(route?: string) {
  const view = (changes: Partial<RecordingDetail> = {}) => (
    <Reader recording={openRecording({ actionItems: [], ...changes })} />
  )
  const { rerender } = render(view(), { route })
  return { summaryArrives: () => rerender(view({ summaryMarkdown: '- Done' })) }
}

test('after Stop the page opens on the words, also from a link to the summary, and moves there once it is written', async () => {
  const { summaryArrives } = open('/?tab=summary')
  await expect.element(tab('Transcript')).toHaveAttribute('aria-selected', 'true')
  summaryArrives()
  await expect.element(tab('Summary')).toHaveAttribute('aria-selected', 'true')
})

test('somebody who chose a tab stays there', async () => {
  const { summaryArrives } = open()
  await tab('Notes').click()
  await tab('Transcript').click()
  summaryArrives()
  await expect.element(tab('Transcript')).toHaveAttribute('aria-selected', 'true')
})
