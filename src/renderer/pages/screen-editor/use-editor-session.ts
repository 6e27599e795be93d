import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { type EditedSession, useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { restoreScreenStartChoices } from '@renderer/lib/recording/screen-start-choices'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { sessionOfRow } from './stored-session'
import { screenEditorWords } from './words'

interface EditorSession {
  /** Null while it is read, which includes finishing a recording that was cut short. */
  session: EditedSession | null
  recordedAt: number | null
  /** The cloud has it, and its files are gone from here. */
  wasSent: boolean
}

async function readSession(sessionId: string): Promise<RecordingSessionRow | null> {
  const row = await desktop.recorder.getSession(sessionId)
  if (row) restoreScreenStartChoices(row)
  return row
}

/** The recording of the address: the one just recorded, or one from the database. Without it the page is left. */
export function useEditorSession(sessionId: string): EditorSession {
  const navigate = useNavigate()
  const opened = useScreenRecordingStore(({ session }) => (session?.sessionId === sessionId ? session : null))
  const { data: row, error } = useQuery({
    queryKey: ['screen-session', sessionId],
    queryFn: () => readSession(sessionId),
    retry: false,
    staleTime: Infinity,
    gcTime: 0,
  })
  const wasSent = row?.status === 'uploaded'

  useEffect(() => {
    if (opened || wasSent || (row === undefined && !error)) return
    const session = row && sessionOfRow(row)
    if (session) {
      useScreenRecordingStore.setState({ trimRange: null, screenshots: [] })
      return useScreenRecordingStore.getState().setSession(session)
    }
    if (error) console.error('[ScreenEditor] Failed to load session from DB:', error)
    else console.error('[ScreenEditor] No session or mp4_path found for', sessionId)
    notify('error', getT(screenEditorWords).t('screenEditorNotOpened'))
    void navigate('/record', { replace: true })
  }, [opened, wasSent, row, error, sessionId, navigate])

  return { session: opened, recordedAt: row?.created_at ?? null, wasSent }
}
