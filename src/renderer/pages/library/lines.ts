/** The list as it is drawn: the recordings from new to old, under a heading for today, yesterday and each month. */
import { localSourceTypeForSurface, type Transcript } from '@renderer/lib/library/entries'
import { recordingStart, sourceGroupOf } from '@renderer/lib/reader/recording-start'
import { isLocal } from './views'

export type Period = 'today' | 'yesterday' | 'month' | 'undated'

export interface HeadingLine {
  key: string
  period: Period
  date: Date | null
}

export interface RecordingLine extends HeadingLine {
  recording: Transcript
}

export type Line = HeadingLine | RecordingLine

export function linesOf(recordings: readonly Transcript[], today: Date): Line[] {
  const startOfDay = (daysAgo: number) => new Date(today.getFullYear(), today.getMonth(), today.getDate() - daysAgo)
  const [startOfToday, startOfYesterday] = [startOfDay(0), startOfDay(1)]
  const periodOf = (date: Date | null): Period => {
    if (!date) return 'undated'
    if (date >= startOfToday) return 'today'
    return date >= startOfYesterday ? 'yesterday' : 'month'
  }

  const dated = recordings.map((recording) => ({ recording, date: startOf(recording) }))
  dated.sort((a, b) => (b.date?.getTime() ?? 0) - (a.date?.getTime() ?? 0))

  const lines: Line[] = []
  let lastHeading = ''
  for (const { recording, date } of dated) {
    const period = periodOf(date)
    const heading = period === 'month' ? `${date?.getFullYear()}-${date?.getMonth()}` : period
    if (heading !== lastHeading) lines.push({ key: `heading:${heading}`, period, date })
    lastHeading = heading
    lines.push({ key: recording.id, period, date, recording })
  }
  return lines
}

/** The time that the recording's own page shows. */
function startOf(recording: Transcript): Date | null {
  const source = isLocal(recording) ? localSourceTypeForSurface(recording.surface) : recording.sourceType
  return recordingStart(recording.createdAt, recording.duration, sourceGroupOf(source))
}

export function isRecordingLine(line: Line | undefined): line is RecordingLine {
  return line !== undefined && 'recording' in line
}
