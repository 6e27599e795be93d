/** The questions and answers of one Ask bar. Those that were answered are stored with the meeting. */
import type { MeetingChatMessageRow } from '@bridge/namespaces/meeting-chat'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { dismissNotify, notify } from '@renderer/lib/notify'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import type { MeetingState } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getMeetingNotes } from '@renderer/meeting/state/notes'
import type { ChatTurn } from '@shared/cloud/meeting-chat'
import { markRewrite } from '@shared/summary/enhanced-notes'
import { createStore } from 'zustand'
import { askAboutMeeting } from './ask-meeting'
import { type EditableNotes, editNotes } from './edit-notes'
import { useLateAnswers } from './late-answers'
import { type ChatCopy, copyToRecording } from './save-chat'
import type { AskAnswer, AskOptions, AskQuestionHandler } from './types'
import { askWords } from './words'

/** What the Ask bar on screen gives its conversation. */
export interface ConversationOptions {
  /** Default: `askAboutMeeting`. */
  onAskQuestion?: AskQuestionHandler
  /** Default: what the person typed. */
  getCurrentNotes?(): string
  /** With it, the notes can be rewritten after the meeting. Replace them as one step of Undo. */
  onNotesEdited?(markdown: string): void
}

interface Question {
  /** As the conversation shows it. */
  text: string
  /** What is asked in place of `text`. */
  prompt?: string
  catchUp?: boolean
  /** The question is an instruction to change the notes. */
  isEdit?: boolean
}

interface QuestionMessage {
  id: string
  role: 'user'
  text: string
}

export interface AnswerMessage extends Omit<AskAnswer, 'outcome'> {
  id: string
  role: 'assistant'
  outcome: AskAnswer['outcome'] | 'running'
  /** The model on this computer runs on the processor, which takes longer. */
  isOnCpu?: boolean
  /** Absent on an answer that was loaded. */
  question?: Question
}

export type ChatMessage = QuestionMessage | AnswerMessage

let current: Conversation | null = null

/** The same one until the meeting leaves the store, so that an answer goes on while the person looks at another page. */
export function conversationOf(meetingSessionId: string | null): Conversation {
  current ??= new Conversation(meetingSessionId)
  return current
}

/** To be called when the recording opens in place of its meeting. */
export function continueInRecording(transcriptId: string): void {
  current?.continueInRecording(transcriptId)
  current = null
}

function forgetConversation(): void {
  current?.stop()
  current = null
}

useMeetingStore.subscribe((meeting, previous) => {
  if (meeting.meetingSessionId !== previous.meetingSessionId) forgetConversation()
})
onSignOutCleanup(() => {
  forgetConversation()
  for (const stop of Object.values(useLateAnswers.getState())) stop?.()
})

export class Conversation {
  readonly store = createStore<{ messages: ChatMessage[]; draft: string }>(() => ({ messages: [], draft: '' }))
  /** Set by the bar at every draw. */
  options: ConversationOptions = {}
  readonly notes: EditableNotes = {
    read: () => (this.options.getCurrentNotes ?? getMeetingNotes)(),
    replace: (markdown) => this.options.onNotesEdited?.(markRewrite(this.notes.read(), markdown)),
  }
  #copying: Promise<unknown> = Promise.resolve()
  /** They are still stored until their copies have arrived. */
  readonly #removed = new Set<string>()
  /** Set once the answer belongs to the chat of the recording alone. */
  #ended: MeetingState | null = null
  #running: { askedId: string; answerId: string; controller: AbortController; isEdit?: boolean } | null = null

  constructor(private readonly meetingSessionId: string | null) {}

  get isAnswering(): boolean {
    return this.#running !== null
  }

  get endsWithModelText(): boolean {
    const last = this.#messages.at(-1)
    return last !== undefined && isModelText(last)
  }

  setDraft(draft: string): void {
    this.store.setState({ draft })
  }

  async load(): Promise<void> {
    if (!this.meetingSessionId) return
    const rows = await desktop.meetingChat
      .loadMessages(this.meetingSessionId)
      .catch(logFailure('[MeetingChat] not loaded:'))
    const known = new Set([...this.#removed, ...this.#messages.map(({ id }) => id)])
    this.#messages = [...(rows ?? []).filter(({ id }) => !known.has(id)).map(messageOfRow), ...this.#messages]
  }

  /** Does nothing while an answer is running. */
  async ask(question: Question): Promise<void> {
    if (this.#running) return
    const history = question.catchUp ? [] : historyOf(this.#messages)
    const asked: QuestionMessage = { id: crypto.randomUUID(), role: 'user', text: question.text }
    const answerId = crypto.randomUUID()
    const controller = new AbortController()
    this.#running = { askedId: asked.id, answerId, controller, isEdit: question.isEdit }
    this.#messages = [
      ...this.#messages,
      asked,
      { id: answerId, role: 'assistant', outcome: 'running', text: '', question },
    ]

    const answer = await this.#request(question, history, {
      signal: controller.signal,
      onChunk: (text) => {
        if (!controller.signal.aborted) this.#change(answerId, { text })
      },
      onDevice: () => this.#change(answerId, { source: 'device' }),
      onCpuRoute: () => this.#change(answerId, { isOnCpu: true }),
    })
    if (controller.signal.aborted) return
    this.#running = null
    this.#change(answerId, answer)
    const isAnswered = answer.outcome === 'answered' && !question.isEdit
    if (!this.#ended) {
      if (isAnswered) this.#save([asked.id, answerId], answer)
      return
    }
    // Its question is there already.
    if (isAnswered) this.#copy([{ id: answerId, role: 'assistant', text: answer.text }], answer)
    await this.#showInRecording()
    endLateAnswer(asked.id)
  }

  /** Asks again in place of an answer that did not come. */
  retry({ id, question }: AnswerMessage): void {
    if (this.#running || !question) return
    const before = this.#messages[this.#messages.findIndex((message) => message.id === id) - 1]
    const askedId = before?.role === 'user' && before.text === question.text ? before.id : null
    this.#messages = this.#messages.filter((message) => message.id !== id && message.id !== askedId)
    void this.ask(question)
  }

  /** Takes effect at once: the handler may take a while to notice. */
  stop(): void {
    if (!this.#running) return
    const { askedId, answerId, controller } = this.#running
    this.#running = null
    controller.abort()
    endLateAnswer(askedId)
    this.#change(answerId, { outcome: 'stopped' })
  }

  /** Call it when the bar goes away. A rewrite ends with the editor that it was for. */
  leave(): void {
    if (this.#running?.isEdit) this.stop()
    this.options = {}
  }

  /** The question waits in the chat of the recording, where it can also be asked again if no answer comes. */
  continueInRecording(transcriptId: string): void {
    const { askedId, isEdit } = this.#running ?? {}
    const asked = this.#messages.find(({ id }) => id === askedId)
    if (!asked || isEdit) {
      this.stop()
      return
    }
    const meeting = useMeetingStore.getState()
    this.#ended = { ...meeting, transcriptId, status: 'completed' }
    useLateAnswers.setState({ [asked.id]: () => this.stop() })
    this.#copy([asked], { model: meeting.selectedModelId })
    void this.#showInRecording()
    notify('info', getT(askWords).t('meetingAskGoesOn'), { id: asked.id })
  }

  async remove(id: string): Promise<void> {
    this.#removed.add(id)
    this.#messages = this.#messages.filter((message) => message.id !== id)
    if (!this.meetingSessionId) return
    // Its copy may still be on the way, and would arrive after it was deleted.
    await this.#copying
    desktop.meetingChat.deleteMessage(this.meetingSessionId, id).catch(logFailure('[MeetingChat] not deleted:'))
  }

  async #request(
    { text, prompt = text, catchUp, isEdit }: Question,
    history: ChatTurn[],
    options: AskOptions,
  ): Promise<AskAnswer> {
    const { onAskQuestion: ask = askAboutMeeting } = this.options
    try {
      if (isEdit) return await editNotes(ask, text, this.notes, options)
      return await ask(prompt, history, { ...options, mode: 'chat', catchUp })
    } catch (error) {
      console.error('[MeetingAsk] the question failed:', error)
      return { outcome: 'failed', text: '', error: getT(askWords).t('meetingAskFailed') }
    }
  }

  /** With a copy for the chat of the recording. What was deleted meanwhile is not stored. */
  #save(ids: string[], answer: AskAnswer): void {
    if (!this.meetingSessionId) return
    const messages = this.#messages.filter(({ id }) => ids.includes(id))
    for (const { id, role, text } of messages) {
      desktop.meetingChat
        .saveMessage(this.meetingSessionId, id, role, text)
        .catch(logFailure('[MeetingChat] not saved:'))
    }
    this.#copy(messages, answer)
  }

  #copy(messages: ChatCopy[], answer: Parameters<typeof copyToRecording>[2]): void {
    const copying = copyToRecording(this.#ended ?? useMeetingStore.getState(), messages, answer)
    this.#copying = Promise.all([this.#copying, copying])
  }

  async #showInRecording(): Promise<void> {
    await this.#copying
    await queryClient.invalidateQueries({ queryKey: queryKeys.chatsHere })
  }

  #change(id: string, changes: Partial<AnswerMessage>): void {
    this.#messages = this.#messages.map((message) =>
      message.id === id && message.role === 'assistant' ? { ...message, ...changes } : message,
    )
  }

  get #messages(): ChatMessage[] {
    return this.store.getState().messages
  }

  set #messages(messages: ChatMessage[]) {
    this.store.setState({ messages })
  }
}

function endLateAnswer(askedId: string): void {
  useLateAnswers.setState({ [askedId]: undefined })
  dismissNotify(askedId)
}

/** False for a question, a failure, and what the application says itself. */
export function isModelText(message: ChatMessage): boolean {
  if (message.role === 'user' || message.question?.isEdit) return false
  return (message.outcome === 'answered' || message.outcome === 'stopped') && message.text !== ''
}

function historyOf(messages: ChatMessage[]): ChatTurn[] {
  return messages
    .filter((message) => message.role === 'user' || isModelText(message))
    .map(({ role, text }) => ({ role, text }))
}

function messageOfRow({ id, role, content }: MeetingChatMessageRow): ChatMessage {
  return role === 'user' ? { id, role, text: content } : { id, role: 'assistant', outcome: 'answered', text: content }
}
