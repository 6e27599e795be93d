/*
 * Draws the questions and answers of a conversation as one scrolling list, kept up to date from
 * the conversation's store. The last message drives three things: how far the list scrolls, which
 * answer can be retried, and what a screen reader is told. User messages carry a data-question
 * attribute, which the scrolling code looks up to find where an answer's question stands.
 */
import { cn } from '@renderer/components/ui/cn'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import type { ChatMessage, Conversation } from '@renderer/meeting/ai/ask/conversation'
import { Trash2 } from 'lucide-react'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { Answer, type AnswerActions, WorkingText } from './Answer'
import { askBarWords } from './words'

interface MessagesProps extends AnswerActions {
  conversation: Conversation
  /** Called when the button that had the focus goes away. */
  onFocusLost(): void
  className?: string
  /** Stands after the last answer, and scrolls with it. */
  children?: ReactNode
}

/**
 * What is left of the props after the named ones are the answer actions, handed unchanged to each
 * Answer.
 */
export function Messages({ conversation, onFocusLost, className, children, ...actions }: MessagesProps) {
  const { t } = useT(askBarWords)
  const messages = useStore(conversation.store, (state) => state.messages)
  const last = messages.at(-1)
  const scroller = useFollowAnswer(last)
  const remove = (id: string) => {
    // The removal is not awaited: the clicked button goes away with its message, so the focus is
    // handed on at once.
    void conversation.remove(id)
    onFocusLost()
  }

  return (
    <>
      <div ref={scroller} className={cn('relative min-h-0 overflow-y-auto', className, !last && !children && 'py-0')}>
        <ol aria-label={t('meetingAskConversation')} className="flex flex-col gap-1">
          {messages.map((message) => (
            <li
              key={message.id}
              data-question={message.role === 'user' || undefined}
              className="data-question:not-first:mt-3"
            >
              {message.role === 'user' ? (
                <AskedQuestion text={message.text} onDelete={() => remove(message.id)} />
              ) : (
                <Answer
                  {...actions}
                  message={message}
                  onDelete={() => remove(message.id)}
                  onRetry={
                    message === last
                      ? () => {
                          // Offered for the last message alone, compared by identity.
                          conversation.retry(message)
                          onFocusLost()
                        }
                      : undefined
                  }
                />
              )}
            </li>
          ))}
        </ol>
        {children && <div className={cn(last && 'pt-3')}>{children}</div>}
      </div>
      <Announcement message={last} />
    </>
  )
}

function AskedQuestion({ text, onDelete }: { text: string; onDelete(): void }) {
  const { t } = useT(askBarWords)
  return (
    <div className="group flex items-start gap-2">
      <p dir="auto" className="wrap-anywhere min-w-0 flex-1 whitespace-pre-wrap py-1 font-strong text-ui">
        {text}
      </p>
      <IconButton
        size="sm"
        label={t('meetingAskDeleteQuestion')}
        className="opacity-0 focus-visible:opacity-100 group-hover:opacity-100"
        onClick={onDelete}
      >
        <Trash2 className="size-3.5" />
      </IconButton>
    </div>
  )
}

/** A screen reader hears how the answer stands, not each word of it. A failure has its own alert. */
function Announcement({ message }: { message: ChatMessage | undefined }) {
  const { t } = useT(askBarWords)
  // An assistant message without a question is not announced, and neither is a user message.
  const answer = message?.role === 'assistant' && message.question ? message : null
  // One entry for each outcome. The failed one is empty, so that the alert is not doubled.
  const texts = {
    running: answer && <WorkingText {...answer} />,
    answered: t('meetingAskAnswered'),
    stopped: t('meetingAskStopped'),
    notice: answer?.text,
    failed: '',
  }
  // The paragraph stays in the page even when empty, since screen readers report changes inside a
  // status region that already exists.
  return (
    <p role="status" className="sr-only">
      {answer && texts[answer.outcome]}
    </p>
  )
}

/**
 * Follows a growing answer until its question has reached the top: an answer is read from its beginning. Somebody who
 * scrolls is left alone until the next question.
 */
function useFollowAnswer(last: ChatMessage | undefined) {
  const ref = useRef<HTMLDivElement>(null)
  // The message followed last and the position it was given. The empty id lets the first message
  // through the check below.
  const followed = useRef({ id: '', scrollTop: 0 })

  useLayoutEffect(() => {
    const scroller = ref.current
    if (!last || !scroller) return
    // For the same message, a position other than the one set here means that somebody scrolled. A
    // new message has a new id and is followed again.
    if (followed.current.id === last.id && followed.current.scrollTop !== scroller.scrollTop) return
    // Finds the question just before the last answer; without one, goes to the end. The browser
    // limits the position to what can be scrolled. With a box of 400, content of 900 and the
    // question at 700, it becomes 500; once the content reaches 1100 it is 700 and stays there.
    scroller.scrollTop =
      scroller.querySelector<HTMLElement>('[data-question]:nth-last-child(2)')?.offsetTop ?? scroller.scrollHeight
    // Reads the position back instead of keeping the wanted one. In the example, 700 against an
    // actual 500 would look like scrolling by hand and end the following.
    followed.current = { id: last.id, scrollTop: scroller.scrollTop }
  }, [last])

  return ref
}
