/*
 * Draws the conversation about one recording: past questions and answers, the answer being
 * written, and the field for the next question. ChatTab gets its chat state from useRecordingChat
 * and hands it down, so the starters, the ask-again button, the field and a question left on the
 * reader page all end in the same chat.send. While an answer is pending its text is drawn as a
 * stream, and once an assistant message is last in the list that message takes its place. A
 * disabledReason takes away the engine choice, the starters and the field, but earlier messages
 * stay readable.
 */
import { PromptEnabledTextarea } from '@renderer/components/prompts/PromptEnabledTextarea'
import { Alert } from '@renderer/components/ui/Alert'
import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { askChatHref } from '@renderer/lib/ai/ask-model'
import { useExpandPrompt } from '@renderer/lib/ai/prompts'
import { type MessageKey, useT } from '@renderer/lib/i18n'
import { isEnter } from '@renderer/lib/keys'
import { LOCAL_MODE_SETTINGS } from '@renderer/lib/navigation/paths'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { useReaderPage } from '@renderer/lib/reader/page'
import { ArrowUp, Sparkles, Square } from 'lucide-react'
import { type KeyboardEvent, useEffect, useEffectEvent, useState } from 'react'
import { Link } from 'react-router'
import { AnswerText } from './AnswerText'
import type { ChatChoice } from './choice'
import { LocalWorkingNote } from './LocalWorkingNote'
import { Answer, Question } from './Message'
import { useFollowAnswer } from './use-follow-answer'
import { type TranscriptChat, useRecordingChat } from './use-recording-chat'
import { recordingChatWords } from './words'

/**
 * Ties each label to a key of the chat's own words, so a misspelled key below does not compile.
 */
type Word = MessageKey<typeof recordingChatWords>

/**
 * Each pair holds the short text on the button and the full question that is sent for it. The
 * label is also the React key, so no two pairs may share one.
 */
const STARTERS: [label: Word, question: Word][] = [
  ['txChatSummarize', 'txChatAskSummarize'],
  ['txChatActionItems', 'txChatAskActionItems'],
  ['txChatDecisions', 'txChatAskDecisions'],
  ['txChatOpenQuestions', 'txChatAskOpenQuestions'],
]

/**
 * For an answer that is still being written: with no number in the set, AnswerText leaves a "[1]"
 * as plain text instead of making it a button.
 */
const NOTHING_CITED: ReadonlySet<number> = new Set()

interface ChatTabProps {
  recording: OpenRecording
  /**
   * Hides the link that opens this chat on the Ask page, which would lead nowhere new from there.
   */
  isOnAskPage?: boolean
}

/** Questions about the open recording, and their answers. */
export function ChatTab({ recording, isOnAskPage = false }: ChatTabProps) {
  const { t } = useT(recordingChatWords)
  const chat = useRecordingChat(recording)
  const { question, takeQuestion } = useReaderPage()
  // The filter keeps the message objects themselves. The list below finds the last question by
  // comparing objects, so copies made here would leave lastQuestion without an element.
  const questions = chat.messages.filter(({ role }) => role === 'user')
  const lastQuestion = useFollowAnswer(questions.length, chat.pending?.text)

  // What nobody can answer yet goes on waiting.
  const isReady = !chat.pending && chat.isLoaded && !chat.disabledReason
  // As an effect event it reads the newest question and chat at the time it runs, so the effect
  // below need not list chat and run again whenever that changes.
  const askWaiting = useEffectEvent(() => {
    if (!question) return
    // Taken before it is sent: isReady turns false while the answer is pending and true again
    // afterwards, and a question still lying there would then be asked a second time.
    takeQuestion()
    chat.send(question)
  })
  // Runs when a question arrives and also when the chat becomes ready. One that arrives during an
  // answer is passed over at first, then asked when pending clears and isReady turns true.
  useEffect(() => {
    if (question && isReady) askWaiting()
  }, [question, isReady])

  // The role is part of each message key because a question and its answer may carry the same
  // createdAt. The hidden status paragraph stays mounted even when it has no text, since screen
  // readers announce a change inside a live region more reliably than a region that appears
  // already filled.
  return (
    <section aria-label={t('txChatMessages')} className="flex max-w-195 flex-col gap-6">
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2 empty:hidden">
        {!chat.disabledReason && <EngineChoice chat={chat} />}
        {/* Leaving the page would stop an answer. */}
        {chat.chatId && !chat.pending && !isOnAskPage && (
          <Button asChild size="sm" variant="ghost" className="ms-auto">
            <Link to={askChatHref(chat.chatId)}>{t('txChatOpenInAsk')}</Link>
          </Button>
        )}
      </div>
      {chat.notice && (
        <p data-testid="transcript-chat-notice" className="text-small text-tx2">
          {chat.notice}
        </p>
      )}
      {chat.retryHistory && (
        <Alert className="flex flex-wrap items-center justify-between gap-3">
          {t('txChatHistoryFailed')}
          <Button size="sm" onClick={chat.retryHistory}>
            {t('txChatRetry')}
          </Button>
        </Alert>
      )}
      {chat.messages.length === 0 && !chat.pending && !chat.disabledReason && <Starters chat={chat} />}
      {chat.messages.map((message) =>
        message.role === 'user' ? (
          <Question
            key={`${message.createdAt} user`}
            message={message}
            ref={message === questions.at(-1) ? lastQuestion : undefined}
          />
        ) : (
          <Answer key={`${message.createdAt} assistant`} message={message} recording={recording} />
        ),
      )}
      {/* The finished answer stands there already while it is being stored. */}
      {chat.pending && chat.messages.at(-1)?.role !== 'assistant' && <Pending {...chat.pending} />}
      <p role="status" className="sr-only">
        {!chat.pending && chat.messages.at(-1)?.role === 'assistant' && t('txChatAnswered')}
      </p>
      {chat.unanswered && <Unanswered {...chat.unanswered} onAskAgain={chat.send} />}
      {chat.disabledReason && <Unavailable chat={chat} />}
      <QuestionField chat={chat} />
    </section>
  )
}

/**
 * With a single model there is nothing to choose, so the control needs at least two; the hint
 * needs the local choice and at least one model. When neither is drawn and there is no link beside
 * them, the row around them is empty and its empty:hidden class removes the gap.
 */
function EngineChoice({ chat: { models, selectedModel, setModel } }: { chat: TranscriptChat }) {
  const { t } = useT(recordingChatWords)
  return (
    <>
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
    </>
  )
}

function Starters({ chat }: { chat: TranscriptChat }) {
  const { t } = useT(recordingChatWords)
  // The question is translated before it is sent, so it enters the conversation in the language of
  // the interface, like one that was typed.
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

function Pending({ choice, text, isOnCpu }: NonNullable<TranscriptChat['pending']>) {
  const { t } = useT(recordingChatWords)
  // Text of nothing but white space, such as a first "\n", does not count as words, so the
  // thinking line stays until there is something to read.
  const hasWords = text.trim() !== ''
  // The local note stays below the text for as long as the answer is pending, whereas the thinking
  // line gives way to the first words.
  return (
    <div className="flex flex-col gap-3" aria-busy>
      {hasWords && (
        <div data-testid="chat-streaming-reply">
          <AnswerText content={text} cited={NOTHING_CITED} onCite={() => {}} />
        </div>
      )}
      {choice === 'local' && <LocalWorkingNote isOnCpu={isOnCpu} />}
      {choice !== 'local' && !hasWords && (
        <p role="status" className="flex items-center gap-2 text-tx2">
          <LogoBars state="talking" className="text-aitx" />
          {t('txChatThinking')}
        </p>
      )}
    </div>
  )
}

interface UnansweredProps extends NonNullable<TranscriptChat['unanswered']> {
  onAskAgain(question: string): void
}

/**
 * Offers the question again, unchanged. With a reason the button sits inside an alert that states
 * it; without one the button stands alone.
 */
function Unanswered({ question, reason, onAskAgain }: UnansweredProps) {
  const { t } = useT(recordingChatWords)
  const askAgain = (
    <Button size="sm" className="ms-auto" onClick={() => onAskAgain(question)}>
      {t('txChatAskAgain')}
    </Button>
  )
  if (!reason) return askAgain
  return (
    <Alert variant="destructive" className="flex flex-wrap items-center justify-between gap-3">
      {reason}
      {askAgain}
    </Alert>
  )
}

/**
 * Takes the place of the question field, and links to the local mode settings only if a missing
 * model is what needs attention.
 */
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

/** Under the conversation. The bar at the foot of a wide page does the same from the other tabs. */
function QuestionField({ chat }: { chat: TranscriptChat }) {
  const { t } = useT(recordingChatWords)
  const [draft, setDraft] = useState('')
  // Gives a function that the send button calls on click; when it returns nothing, the button
  // sends the draft as typed.
  const expand = useExpandPrompt(draft)

  /** What cannot be sent now stays to be sent later. */
  function send(question: string) {
    // After a refusal the field holds the text that was passed in, which may be the expanded
    // prompt and not the shorter draft it came from.
    setDraft(chat.send(question) ? '' : question)
  }
  function sendOnEnter(event: KeyboardEvent) {
    // Shift+Enter falls through to the textarea and makes a new line.
    if (event.shiftKey || !isEnter(event.nativeEvent)) return
    // Without this, the Enter that sends would also put a line break into the field.
    event.preventDefault()
    send(draft)
  }

  // Comes after the hooks, which must run in the same order on each render. ChatTab keeps this
  // component mounted, so a draft outlasts a time in which the chat is unavailable.
  if (chat.disabledReason) return null
  return (
    // It stays in reach under a long answer.
    <div className="sticky bottom-0 -mb-8 bg-bg pt-2 pb-8">
      <div className="flex items-end gap-2 rounded-row bg-fill p-2 ps-3.5 inset-ring-acctx has-[textarea:focus]:inset-ring-[1.5px]">
        <Sparkles aria-hidden className="mb-1.5 size-4 shrink-0 text-aitx" />
        <PromptEnabledTextarea
          data-reader-question
          rows={1}
          dir={draft ? 'auto' : undefined}
          value={draft}
          aria-label={t('txChatField')}
          placeholder={t('txChatField')}
          className="field-sizing-content max-h-40 min-w-0 flex-1 resize-none bg-transparent py-1 outline-hidden placeholder:text-tx2"
          onKeyDown={sendOnEnter}
          onChange={setDraft}
          onExpandAndSend={send}
        />
        {chat.pending ? (
          <IconButton size="sm" variant="ai" label={t('txChatStop')} onClick={chat.stop}>
            <Square className="size-3 fill-current" />
          </IconButton>
        ) : (
          <IconButton
            size="sm"
            variant={draft.trim() ? 'ai' : 'ghost'}
            label={t('txChatSend')}
            onClick={() => send(expand() || draft)}
          >
            <ArrowUp className="size-4" />
          </IconButton>
        )}
      </div>
    </div>
  )
}
