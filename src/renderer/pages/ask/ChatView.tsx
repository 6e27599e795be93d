import { keepToastsAbove } from '@renderer/components/page/keep-toasts-above'
import { ChatTab } from '@renderer/components/transcript-chat/ChatTab'
import { Alert } from '@renderer/components/ui/Alert'
import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { IconButton } from '@renderer/components/ui/IconButton'
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { isLocalAskChatId } from '@renderer/lib/ai/answer-meta'
import { ASK_HREF, type AskScope, askChatHref, chatPlace } from '@renderer/lib/ai/ask-model'
import { isLocalChatSessionId } from '@renderer/lib/ai/chats/local-chats'
import { appendToChatNotes, getCloudChat, setChatModelProfile } from '@renderer/lib/ai/chats/requests'
import { CHAT_SESSIONS_KEY, useChatSessions, useDeleteChatSession } from '@renderer/lib/ai/chats/sessions'
import { useCollections } from '@renderer/lib/collections/queries'
import { statusOf } from '@renderer/lib/errors/friendly'
import { useT } from '@renderer/lib/i18n'
import { openRecording } from '@renderer/lib/navigation/open-recording'
import { useOneTimeParams } from '@renderer/lib/navigation/use-one-time-params'
import { notify } from '@renderer/lib/notify'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { type ReaderPage, ReaderPageContext } from '@renderer/lib/reader/page'
import { createPlaybackClock } from '@renderer/lib/reader/playback-clock'
import { useFollowRecording } from '@renderer/lib/reader/use-follow-recording'
import { useOpenRecording } from '@renderer/lib/reader/use-open-recording'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import type { AskModelProfile } from '@shared/cloud/meeting-chat'
import { isNonEmptyText } from '@shared/json'
import { localChatIdOf, recordingIdOfChat } from '@shared/recordings/transcript-chat-id'
import { askedInMessage } from '@shared/text/prompt-template'
import { joinSentences } from '@shared/text/sentences'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Trash2 } from 'lucide-react'
import { type ReactNode, useMemo, useState } from 'react'
import { useNavigate } from 'react-router'
import { answerInCloudChat, cloudChatKey, engineOf, removeQuestion, toMessages } from './ask-cloud'
import { answerOverComputer, removeQuestionHere, useTurnsHere } from './ask-computer'
import { ChatNotes, chatNotesKey } from './ChatNotes'
import { Composer } from './Composer'
import { type AnswerQuestion, type AskRun, askErrorDescription, askInChat, useChatWork, useIsAnswering } from './runs'
import { privacyKeys, ScopeBar, ScopeChip } from './ScopeBar'
import { ComputerScope } from './StartScreen'
import { type AskMessage, Thread } from './Thread'
import { askWords } from './words'

/** One chat, by what it is about. */
export function ChatView({ id }: { id: string }) {
  const userId = getCurrentUserId() ?? ''
  const { data, isLoading } = useChatSessions(userId)
  const listed = data?.sessions.find((session) => session.id === id)
  const recordingId = recordingIdOfChat(id, userId) ?? listed?.sources[0]?.sourceId
  // Draws the stored answer as the growing one goes. Between the two, the shorter page would scroll.
  useIsAnswering(id)

  // The account may have several chats about the same recording.
  if (!isLocalChatSessionId(id)) return <CloudChat key={id} id={id} />
  if (isLocalAskChatId(id)) return <ComputerChat key={id} id={id} title={listed?.title} />
  // The one that a recording has on this computer, which the reader shows too.
  if (recordingId) return <RecordingChat id={id} recordingId={recordingId} title={listed?.title} />
  return isLoading ? <Waiting /> : <ComputerChat key={id} id={id} title={listed?.title} />
}

function ComputerChat({ id, title }: { id: string; title?: string | null }) {
  const { data: turns = [] } = useTurnsHere(id)
  const engine = { engine: 'local', cloudFallback: false } as const
  return (
    <Chat
      id={id}
      title={title ?? turns[0]?.content}
      messages={turns}
      by="local"
      answer={answerOverComputer(id)}
      bar={<ScopeBar scope={<ComputerScope />} engine={engine} />}
      privacy={privacyKeys(engine, true)}
      onRemove={(question) => removeQuestionHere(id, question)}
    />
  )
}

function CloudChat({ id }: { id: string }) {
  const { t } = useT(askWords)
  const queries = useQueryClient()
  const chat = useQuery({ queryKey: cloudChatKey(id), queryFn: () => getCloudChat(id) })
  const { data: here = [] } = useTurnsHere(id)
  const { collections } = useCollections()
  if (!chat.data) {
    const isGone = statusOf(chat.error) === 404
    // What this computer has answered in it is still here.
    if (isGone && here.length > 0) return <ComputerChat id={id} />
    // It stays while the rest is tried again, and with it what was typed.
    if (here.length > 0 && chat.errorUpdateCount > 0) {
      return (
        <Chat
          id={id}
          title={here[0]?.content}
          messages={here}
          by="cloud"
          answer={answerInCloudChat(id)}
          bar={
            <Alert className="flex items-center justify-between gap-3">
              {t('v2AskChatPartly')}
              <Button size="sm" loading={chat.isFetching} onClick={() => void chat.refetch()}>
                {t('v2AskRetry')}
              </Button>
            </Alert>
          }
          privacy={[]}
          onRemove={(question) => removeQuestion(id, question)}
        />
      )
    }
    if (!chat.isError) return <Waiting />
    return (
      <EmptyState
        role="alert"
        className="m-auto"
        title={t(isGone ? 'v2AskChatGone' : 'v2AskChatFailed')}
        action={<Button onClick={() => void chat.refetch()}>{t('v2AskRetry')}</Button>}
      />
    )
  }

  const { modelProfile, sources, projectId } = chat.data
  const place = chatPlace(chat.data)
  const engine = engineOf(place.kind === 'recordings')
  const collection = collections.find((each) => each.id === projectId)
  const scope: AskScope = projectId
    ? {
        kind: 'collection',
        collectionId: projectId,
        name: collection?.name ?? t('v2ShellCollections'),
        color: collection?.color,
        count: collection?.memberCount,
      }
    : place.kind === 'recordings'
      ? { kind: 'pick', ids: sources.map(({ sourceId }) => sourceId) }
      : { kind: 'everything' }
  const messages = [...toMessages(chat.data), ...here].sort((a, b) => a.createdAt - b.createdAt)

  async function changeTier(tier: AskModelProfile) {
    try {
      await setChatModelProfile(id, tier)
      queries.setQueryData<typeof chat.data>(cloudChatKey(id), (shown) => shown && { ...shown, modelProfile: tier })
    } catch (error) {
      notify('error', t('v2AskUpdateFailed'), { body: askErrorDescription(error) })
    }
  }
  async function saveNote(markdown: string) {
    try {
      await appendToChatNotes(id, markdown)
      queries.setQueryData<typeof chat.data>(cloudChatKey(id), (shown) => shown && { ...shown, hasNotes: true })
      void queries.invalidateQueries({ queryKey: chatNotesKey(id) })
      notify('success', t('v2AskNoteSaved'))
    } catch (error) {
      notify('error', t('v2AskNoteSaveFailed'), { body: askErrorDescription(error) })
    }
  }

  return (
    <Chat
      id={id}
      title={chat.data.title ?? messages[0]?.content}
      messages={messages}
      by={engine.engine}
      answer={answerInCloudChat(id)}
      bar={
        <ScopeBar
          scope={<ScopeChip scope={scope} />}
          about={scope}
          tier={modelProfile}
          onTierChange={changeTier}
          engine={engine}
        />
      }
      privacy={engine.engine === 'cloud' ? ['v2AskPrivacyCloudShort'] : privacyKeys(engine)}
      onSaveNote={saveNote}
      onRemove={(question) => removeQuestion(id, question)}
      notes={chat.data.hasNotes && <ChatNotes chatId={id} />}
    />
  )
}

/** The recording's own chat, whose moments open in the reader. */
function RecordingChat({ id, recordingId, title }: { id: string; recordingId: string; title?: string | null }) {
  const { t } = useT(askWords)
  const queries = useQueryClient()
  const { recording, redirect, failure } = useOpenRecording(recordingId)
  useFollowRecording(recordingId, redirect, (present) => {
    void queries.invalidateQueries({ queryKey: CHAT_SESSIONS_KEY })
    const userId = getCurrentUserId() ?? ''
    // That of a live meeting keeps its own id.
    return askChatHref(recordingIdOfChat(id, userId) ? localChatIdOf(present, userId) : id)
  })
  if (failure) return <EmptyState role="alert" className="m-auto" title={t('v2AskChatGone')} />
  if (!recording) return <Waiting />
  const scope: AskScope = { kind: 'pick', ids: [recordingId] }
  const { kept } = recording
  return (
    <ChatFrame
      // As in the reader, an answer goes on while the recording gets another id.
      key={recording.here ?? recordingId}
      id={id}
      title={title ?? recording.title}
      bar={
        <div className="flex items-center gap-2 text-small text-tx2">
          {t('v2AskAskingAbout')}
          <ScopeChip
            scope={kept === 'local' ? { kind: 'local', transcriptId: recordingId, title: recording.title } : scope}
          />
        </div>
      }
    >
      <AsReader recording={recording}>
        <div className="pt-5 pb-8">
          <ChatTab recording={recording} isOnAskPage />
        </div>
      </AsReader>
    </ChatFrame>
  )
}

/** What the chat asks of the page around it leads to the reader. */
function AsReader({ recording: { id }, children }: { recording: OpenRecording; children: ReactNode }) {
  const navigate = useNavigate()
  const [question, setQuestion] = useState<string | null>(null)
  useOneTimeParams({ state: ['askQuestion'] }, ({ askQuestion }) => {
    if (isNonEmptyText(askQuestion)) setQuestion(askQuestion)
  })
  const page = useMemo<ReaderPage>(() => {
    const open = (startTime?: number) => openRecording(navigate, id, { startTime })
    return {
      clock: createPlaybackClock(),
      seek: open,
      play() {},
      showMoment: open,
      openTab: () => open(),
      ask: setQuestion,
      question,
      takeQuestion: () => setQuestion(null),
      screenshotId: null,
      leave: () => void navigate(ASK_HREF.chats),
    }
  }, [navigate, id, question])
  return <ReaderPageContext value={page}>{children}</ReaderPageContext>
}

interface ChatProps {
  id: string
  title?: string | null
  messages: AskMessage[]
  by: AskRun['by']
  answer: AnswerQuestion
  bar: ReactNode
  privacy: ReturnType<typeof privacyKeys>
  onSaveNote?(markdown: string): void
  onRemove(question: string): Promise<void>
  notes?: ReactNode
}

function Chat({ id, title, messages, by, answer, bar, privacy, onSaveNote, onRemove, notes }: ChatProps) {
  const { t } = useT(askWords)
  const { run, failed } = useChatWork(id)
  const ask = (question: string) => void askInChat(id, question, by, answer)
  return (
    <ChatFrame
      id={id}
      title={title ?? run?.question ?? failed[0]?.question}
      bar={bar}
      notes={notes}
      composer={
        <Composer
          isFirst={messages.length === 0}
          isBusy={run !== null}
          privacy={joinSentences(...privacy.map((key) => t(key)))}
          onAsk={(question) => {
            ask(question)
            return true
          }}
          onStop={run?.stop}
        />
      }
    >
      <Thread chatId={id} messages={messages} onAsk={ask} onSaveNote={onSaveNote} onRemove={onRemove} />
    </ChatFrame>
  )
}

interface ChatFrameProps {
  id: string
  /** Or the first question, until the chat has one. */
  title?: string | null
  bar: ReactNode
  /** Opens them, beside the title. */
  notes?: ReactNode
  composer?: ReactNode
  children: ReactNode
}

function ChatFrame({ id, title, bar, notes, composer, children }: ChatFrameProps) {
  const { t } = useT(askWords)
  const navigate = useNavigate()
  const deleting = useDeleteChatSession()
  const isAnswering = useIsAnswering(id)
  const [isAsking, setIsAsking] = useState(false)
  const name = askedInMessage(title ?? '') || t('v2AskUntitledChat')

  async function remove() {
    try {
      await deleting.mutateAsync(id)
      await navigate(ASK_HREF.chats, { replace: true })
    } catch {
      notify('error', t('v2AskDeleteFailed'))
    }
  }

  return (
    <section className="flex min-h-0 min-w-0 flex-1 flex-col">
      <header className="mx-auto flex w-full max-w-195 flex-col gap-2 px-gutter pt-5">
        <div className="flex items-start gap-2">
          <h2 className="wrap-anywhere line-clamp-2 min-w-0 flex-1 font-strong text-head">
            <bdi>{name}</bdi>
          </h2>
          {notes}
          {/* The answer would be stored in the chat, and bring it back. */}
          <IconButton size="sm" label={t('v2AskDelete')} disabled={isAnswering} onClick={() => setIsAsking(true)}>
            <Trash2 className="size-4" />
          </IconButton>
        </div>
        {bar}
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto [scrollbar-gutter:stable_both-edges]">
        {/* The 10 px that are kept for a scrollbar on either side are a part of the page's edge. */}
        <div className="mx-auto w-full max-w-190 px-[calc(var(--qv-gutter)-10px)]">{children}</div>
      </div>
      {composer && (
        <div ref={keepToastsAbove} className="mx-auto w-full max-w-195 px-gutter pt-2 pb-5">
          {composer}
        </div>
      )}
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title={t('v2AskDeleteTitle', { title: name })}
        description={t('v2AskDeleteBody')}
        confirmText={t('v2AskDelete')}
        variant="destructive"
        onConfirm={remove}
      />
    </section>
  )
}

function Waiting() {
  return (
    <div className="m-auto text-line2">
      <LogoBars state="talking" size="lg" />
    </div>
  )
}
