import { BannerCard, HelpButton, useSectionHelp } from '@renderer/components/help/SectionHelp'
import { screenEditorHelp } from '@renderer/components/help/sections'
import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { Button } from '@renderer/components/ui/Button'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { Spinner } from '@renderer/components/ui/Spinner'
import { formatDate, formatDurationSec } from '@renderer/lib/dates'
import { desktop } from '@renderer/lib/desktop'
import { getT, useT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import { notify } from '@renderer/lib/notify'
import { type EditedSession, useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { restoreScreenStartChoices } from '@renderer/lib/recording/screen-start-choices'
import { useSettled } from '@renderer/lib/use-settled'
import { meetingVideoLinkFor, meetingVideoLinkOfScreen } from '@renderer/meeting/screen/links'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import { SECOND } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { Link, useNavigate, useParams, useSearchParams } from 'react-router'
import { Editor } from './Editor'
import { sessionOfRow } from './stored-session'
import { screenEditorWords } from './words'

const SLOW_MS = 1.5 * SECOND

export default function ScreenEditor() {
  const { sessionId = '' } = useParams()
  // The page's memory holds one screen recording.
  const isRecording = useScreenRecordingStore(({ phase }) => phase !== 'idle' && phase !== 'editing')
  return isRecording ? <ScreenIsRecording /> : <OpenedEditor key={sessionId} sessionId={sessionId} />
}

function OpenedEditor({ sessionId }: { sessionId: string }) {
  const { t, locale } = useT(screenEditorWords)
  const help = useSectionHelp(screenEditorHelp)
  const [search] = useSearchParams()
  // A search leads here without naming the meeting.
  const [meetingVideo] = useState(
    () => meetingVideoLinkFor(search.get('meeting') ?? '') ?? meetingVideoLinkOfScreen(sessionId),
  )
  const { session, recordedAt, transcriptId, isInMeeting, wasSent } = useEditorSession(sessionId)
  const isOfMeeting = meetingVideo !== null || isInMeeting
  const [isSent, setSent] = useState(false)

  const facts = [
    recordedAt !== null && formatDate(recordedAt, 'full', locale),
    session && formatDurationSec(session.duration),
  ].filter(Boolean)
  return (
    <PageTemplate
      fillsHeight
      maxWidth="window"
      title={t(isOfMeeting ? 'meetingVideoTitle' : 'screenEditorTitle')}
      subtitle={<span className="tabular-nums">{facts.join(' · ') || t('screenEditorOpening')}</span>}
      actions={<HelpButton onClick={help.open} />}
    >
      {/* A meeting's video is not sent from here, and its sound may be in the cloud already. */}
      {!isOfMeeting && <BannerCard {...screenEditorHelp} content={screenEditorHelp.banner} />}
      {isSent || wasSent ? (
        <Sent />
      ) : session ? (
        <Editor
          session={session}
          recordedAt={recordedAt}
          transcriptId={meetingVideo?.transcriptId ?? transcriptId}
          isOfMeeting={isOfMeeting}
          meetingVideo={meetingVideo}
          onSent={() => setSent(true)}
        />
      ) : (
        <Opening />
      )}
    </PageTemplate>
  )
}

/** Only a recording that was cut short takes longer than a moment: its film is made now. */
function Opening() {
  const { t } = useT(screenEditorWords)
  const isSlow = useSettled(true, SLOW_MS)
  return (
    <div role="status" aria-label={t('screenEditorOpening')} className="flex max-w-200 flex-col gap-4">
      {isSlow ? (
        <p className="flex min-h-8 items-center gap-3 text-tx2">
          <Spinner />
          {t('screenEditorFinishing')}
        </p>
      ) : (
        <Skeleton className="h-8 w-80 max-w-full" />
      )}
      <Skeleton className="aspect-video h-auto w-full rounded-card" />
    </div>
  )
}

function ScreenIsRecording() {
  const { t } = useT(screenEditorWords)
  return (
    <PageTemplate title={t('screenEditorTitle')} fillsHeight>
      <EmptyState
        className="m-auto pb-[12%]"
        title={t('screenEditorBusy')}
        description={t('screenEditorBusyBody')}
        action={
          <Button asChild>
            <Link to="/record?tab=screen">{t('screenEditorToRecording')}</Link>
          </Button>
        }
      />
    </PageTemplate>
  )
}

/** The cloud has all of it, and the files here are gone. */
function Sent() {
  const { t } = useT(screenEditorWords)
  return (
    <EmptyState
      role="status"
      accent
      className="m-auto pb-[12%]"
      title={t('screenEditorSent')}
      description={t('screenEditorSentBody')}
      action={
        <Button asChild>
          <Link to={PLACES.all.href}>{t('screenEditorToLibrary')}</Link>
        </Button>
      }
    />
  )
}

interface EditorSession {
  /** Null while it is read, which includes finishing a recording that was cut short. */
  session: EditedSession | null
  recordedAt: number | null
  transcriptId: string | null
  /** Known also when their link was forgotten. */
  isInMeeting: boolean
  /** The cloud has it, and its files are gone from here. */
  wasSent: boolean
}

async function readSession(sessionId: string) {
  const row = await desktop.recorder.getSession(sessionId)
  if (row) restoreScreenStartChoices(row)
  return row && { ...row, isInMeeting: await isInMeeting(row) }
}

/** Any other screen recording belongs to the recording that a transcription has made of it. */
async function isInMeeting({ transcript_id: transcriptId, mp4_path: path }: RecordingSessionRow): Promise<boolean> {
  if (!transcriptId || !path) return false
  return (await desktop.offline.hub.savedJobForRecording(path).catch(() => undefined)) === null
}

/** The recording of the address: the one just recorded, or one from the database. Without it the page is left. */
function useEditorSession(sessionId: string): EditorSession {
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

  const { created_at: recordedAt = null, transcript_id: transcriptId = null, isInMeeting = false } = row ?? {}
  return { session: opened, recordedAt, transcriptId, isInMeeting, wasSent }
}
