/** Another cloud service than ours may call the fields of a recording by other names, and leave out empty lists. */
import { isRecord } from '@shared/json'

const DETAIL = {
  fullText: ['full_text', 'text'],
  summaryMarkdown: ['summary_markdown'],
  createdAt: ['created_at'],
  syncScope: ['sync_scope'],
}
const LISTS = {
  speakers: { id: ['speakerId'], label: ['speakerId', 'id'], displayName: ['display_name', 'name'] },
  screenshots: { presignedUrl: ['signedUrl'] },
}

export function withOurNames<Transcript extends Record<string, unknown>>(transcript: Transcript): Transcript {
  const lists = Object.entries(LISTS).flatMap(([key, names]) => {
    const list = transcript[key]
    return Array.isArray(list) ? [[key, list.map((item) => (isRecord(item) ? rename(item, names) : item))]] : []
  })
  return { segments: [], speakers: [], ...rename(transcript, DETAIL), ...Object.fromEntries(lists) }
}

function rename<Fields extends Record<string, unknown>>(fields: Fields, names: Record<string, string[]>): Fields {
  const missing = Object.entries(names).filter(([ours]) => !fields[ours])
  const found = missing.map(([ours, others]) => [
    ours,
    others.map((name) => fields[name]).find(Boolean) ?? fields[ours],
  ])
  return { ...fields, ...Object.fromEntries(found) }
}
