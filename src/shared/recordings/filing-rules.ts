import type { FilingRule } from '../cloud/collections'
import { fold, foldAccents } from '../text/fold'

/**
 * The tags in a title: "Call #nowak-interiors" has one. A recording is filed in the collections whose slug it names, once:
 * those of its `earlierName` are left out, as the person may have taken it out since.
 */
export function newTagsIn(title: string, earlierName = ''): Set<string> {
  const earlier = tagsIn(earlierName)
  return new Set(tagsIn(title).filter((tag) => !earlier.includes(tag)))
}

function tagsIn(title: string): string[] {
  const tags = title
    .normalize('NFKC')
    .toLowerCase()
    .matchAll(/#([\p{L}\p{M}\p{N}]+(?:-[\p{L}\p{M}\p{N}]+)*)/gu)
  return Array.from(tags, ([, tag = '']) => tag)
}

interface FiledRecording {
  name: string
  /** Of the calendar, for a meeting that was recorded from it. */
  seriesId: string | null
  /** Of a recording that was renamed: a rule files it only once, as the person may have taken it out since. */
  earlierName?: string
}

export function matchesRule({ name, seriesId, earlierName }: FiledRecording, { kind, value }: FilingRule): boolean {
  if (kind === 'calendar_series') return seriesId === value && earlierName === undefined
  const wanted = fold(foldAccents(value))
  const isIn = (text: string) => wanted !== '' && fold(foldAccents(text)).includes(wanted)
  return isIn(name) && !isIn(earlierName ?? '')
}
