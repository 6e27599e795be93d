import { NOTES_SAVED_EVENT, type NotesEditorHandle } from '@renderer/components/notes/contract'
import { getCadenceMs, useCoverageMapMode } from '@renderer/meeting/ai/coverage/mode'
import { LiveAiClock, startCoveragePolling } from '@renderer/meeting/ai/coverage/polling'
import { CoverageMapService, type CoverageStatus } from '@renderer/meeting/ai/coverage/service'
import { computeCoveredTopics } from '@renderer/meeting/ai/coverage/topics'
import type { HelperProblem } from '@renderer/meeting/ai/helper-run'
import { readHelperModel, readScanContext } from '@renderer/meeting/ai/meeting-context'
import type { CoverageTopic } from '@shared/live-ai/coverage-map'
import { paragraph } from '@shared/notes/document'
import { collapseSpaces } from '@shared/summary/answer-text'
import { useCallback, useEffect, useState } from 'react'

export interface CoverageMap {
  topics: CoverageTopic[]
  activeTopics: string[]
  status: CoverageStatus
  problem?: HelperProblem
  skippedUntil: number
  onScanNow(): void
  onTopicClick(topic: CoverageTopic): void
}

type Scan = Pick<CoverageMap, 'topics' | 'status' | 'problem'>

/** Scans while it is mounted. */
export function useCoverageMap(editor: NotesEditorHandle): CoverageMap {
  const [scan, setScan] = useState<Scan>({ topics: [], status: 'idle' })
  const [clock] = useState(() => new LiveAiClock())
  const [service] = useState(
    () =>
      new CoverageMapService(readHelperModel, readScanContext, (topics, status, problem) =>
        setScan({ topics, status, problem }),
      ),
  )
  const [headings, readHeadings] = useHeadings(editor)
  const [mode] = useCoverageMapMode()

  useEffect(() => {
    const cadenceMs = getCadenceMs(mode)
    if (cadenceMs) return startCoveragePolling(service, clock, cadenceMs)
    console.info('[CoverageMap] Polling skipped: mode is off')
  }, [service, clock, mode])
  useEffect(() => () => service.cancel(), [service])

  function onTopicClick(clicked: CoverageTopic): void {
    // The headings on screen may be a few keys behind the editor.
    const heading = computeCoveredTopics([clicked], editor.getHeadings())[0]?.matchedHeading
    // As a text node: a model wrote the label, so it is never read as Markdown.
    const content = [{ type: 'text', text: collapseSpaces(clicked.label) } as const]
    if (heading) editor.goToHeading(heading)
    else editor.insertAtCursor([{ type: 'heading', attrs: { level: 1 }, content }, paragraph()])
    readHeadings()
  }

  return {
    ...scan,
    topics: computeCoveredTopics(scan.topics, headings),
    activeTopics: service.activeTopics,
    skippedUntil: service.skippedUntil,
    onScanNow: () => void service.scanNow(),
    onTopicClick,
  }
}

/** Follows the autosave, so that no key waits for this. */
function useHeadings(editor: NotesEditorHandle): [headings: string[], read: () => void] {
  const [headings, setHeadings] = useState(() => editor.getHeadings())
  const read = useCallback(() => setHeadings(editor.getHeadings()), [editor])
  useEffect(() => {
    window.addEventListener(NOTES_SAVED_EVENT, read)
    return () => window.removeEventListener(NOTES_SAVED_EVENT, read)
  }, [read])
  return [headings, read]
}
