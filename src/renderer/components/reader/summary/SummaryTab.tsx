import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { useAfterStopData } from '../processing/use-after-stop'
import { AfterStopReaderSummary } from './AfterStopReaderSummary'
import { Summary } from './Summary'

/** The summary, or in its place what is happening to it. */
export function SummaryTab({ recording: { detail } }: { recording: OpenRecording }) {
  const data = useAfterStopData(detail)
  return data.hasSummary ? <Summary detail={detail} /> : <AfterStopReaderSummary data={data} />
}
