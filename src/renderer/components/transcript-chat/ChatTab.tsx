import { Alert } from '@renderer/components/ui/Alert'
import { Button } from '@renderer/components/ui/Button'
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { type MessageKey, useT } from '@renderer/lib/i18n'
import { LOCAL_MODE_SETTINGS } from '@renderer/lib/navigation/paths'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { useReaderPage } from '@renderer/lib/reader/page'
import { useEffect, useEffectEvent, useRef } from 'react'
import { Link } from 'react-router'
import { AnswerText } from './AnswerText'
import type { ChatChoice } from './choice'
import { LocalWorkingNote } from './LocalWorkingNote'
import { Answer, Question } from './Message'
import { QuestionField } from './QuestionField'
import { type TranscriptChat, useRecordingChat } from './use-recording-chat'
import { recordingChatWords } from './words'

type Word = MessageKey<typeof recordingChatWords>

const STARTERS: [label: Word, question: Word][] = [
  ['txChatSummarize', 'txChatAskSummarize'],
  ['txChatActionItems', 'txChatAskActionItems'],
  ['txChatDecisions', 'txChatAskDecisions'],
  ['txChatOpenQuestions', 'txChatAskOpenQuestions'],
]

const NOTHING_CITED: ReadonlySet<number> = new Set()

/** Questions about the open recording, and their answers. */
export function ChatTab({ recording }: { recording: OpenRecording }) {
  const { t } = useT(recordingChatWords)
  const chat = useRecordingChat(recording)
  const { question, takeQuestion } = useReaderPage()
  const end = useRef<HTMLDivElement>(null)

  const isReady = !chat.isPending && chat.isLoaded
  const askWaiting = useEffectEvent(() => {
    if (!question) return
    takeQuestion()
    chat.send(question)
  })
  useEffect(() => {
    if (question && isReady) askWaiting()
  }, [question, isReady])

  const count = chat.messages.length
  useEffect(() => {
    if (count > 0) end.current?.scrollIntoView({ block: 'nearest' })
  }, [count])

  return (
    <section aria-label={t('txChatMessages')} className="flex max-w-195 flex-col gap-6">
      <EngineChoice chat={chat} />
      {chat.notice && (
        <p data-testid="transcript-chat-notice" className="text-small text-tx2">
          {chat.notice}
        </p>
      )}
      {count === 0 && !chat.disabledReason && <Starters chat={chat} />}
      {chat.messages.map((message) =>
        message.role === 'user' ? (
          <Question key={`${message.createdAt} user`} message={message} />
        ) : (
          <Answer key={`${message.createdAt} assistant`} message={message} recording={recording} />
        ),
      )}
      {chat.isPending && <Pending chat={chat} />}
      {chat.error && <Alert variant="destructive">{chat.error}</Alert>}
      {chat.disabledReason && <Unavailable chat={chat} />}
      <QuestionField chat={chat} />
      <div ref={end} />
    </section>
  )
}

function EngineChoice({ chat: { models, selectedModel, setModel } }: { chat: TranscriptChat }) {
  const { t } = useT(recordingChatWords)
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-2 empty:hidden">
      {models.length > 1 && (
        <SegmentedControl<ChatChoice> aria-label={t('txChatEngine')} value={selectedModel} onValueChange={setModel}>
          {models.map(({ value, label }) => (
            <Segment key={value} value={value}>
              {label}
            </Segment>
          ))}
        </SegmentedControl>
      )}
      {selectedModel === 'local' && models.length > 0 && (
        <p data-testid="transcript-chat-source-hint" className="text-small text-tx3">
          {t('txChatSourceHint')}
        </p>
      )}
    </div>
  )
}

function Starters({ chat }: { chat: TranscriptChat }) {
  const { t } = useT(recordingChatWords)
  return (
    <div className="flex flex-col gap-3 py-6">
      <h2 className="font-strong text-head">{t('txChatEmptyTitle')}</h2>
      <p className="text-tx2">{t('txChatEmptyBody')}</p>
      <div className="mt-1 flex flex-wrap gap-2">
        {STARTERS.map(([label, question]) => (
          <Button key={label} size="sm" onClick={() => chat.send(t(question))}>
            {t(label)}
          </Button>
        ))}
      </div>
    </div>
  )
}

function Pending({ chat: { streamingText, selectedModel } }: { chat: TranscriptChat }) {
  const { t } = useT(recordingChatWords)
  return (
    <div className="flex flex-col gap-3" aria-busy>
      {streamingText.trim() && (
        <div data-testid="chat-streaming-reply">
          <AnswerText content={streamingText} cited={NOTHING_CITED} onCite={() => {}} />
        </div>
      )}
      {selectedModel === 'local' && <LocalWorkingNote />}
      {selectedModel !== 'local' && !streamingText.trim() && (
        <p role="status" className="flex items-center gap-2 text-tx2">
          <LogoBars state="talking" className="text-aitx" />
          {t('txChatThinking')}
        </p>
      )}
    </div>
  )
}

function Unavailable({ chat: { disabledReason, needsModel } }: { chat: TranscriptChat }) {
  const { t } = useT(recordingChatWords)
  return (
    <div data-testid="transcript-chat-unavailable" className="flex flex-col items-start gap-3 py-6">
      <p className="text-pretty text-tx2">{disabledReason}</p>
      {needsModel && (
        <Button asChild>
          <Link to={LOCAL_MODE_SETTINGS}>{t('txChatOpenLocalMode')}</Link>
        </Button>
      )}
    </div>
  )
}
