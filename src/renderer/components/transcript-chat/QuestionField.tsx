/*
 * Draws the text field and its one button, which stops the answer while chat.pending is set and
 * sends the draft otherwise. The draft lives here alone, while the chat passed in decides whether
 * a question is taken. Three ways lead to chat.send: Enter, the button, and a prompt that is
 * expanded and sent at once, which reaches the draft only if it is refused.
 */
import { PromptEnabledTextarea } from '@renderer/components/prompts/PromptEnabledTextarea'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import { isEnter } from '@renderer/lib/keys'
import { ArrowUp, Sparkles, Square } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import type { TranscriptChat } from './use-recording-chat'
import { recordingChatWords } from './words'

/** Under the conversation. The bar at the foot of a wide page does the same from the other tabs. */
export function QuestionField({ chat }: { chat: TranscriptChat }) {
  const { t } = useT(recordingChatWords)
  const [draft, setDraft] = useState('')

  function send() {
    // A false result means that the question was not taken, so the draft stays to be corrected or
    // sent later.
    if (chat.send(draft)) setDraft('')
  }
  function sendOnEnter(event: KeyboardEvent) {
    // Shift with Enter goes on to the textarea and breaks the line; without preventDefault below,
    // a plain Enter would do so too.
    if (event.shiftKey || !isEnter(event.nativeEvent)) return
    event.preventDefault()
    send()
  }

  // The hooks above must run on each render, so this return can't move up before them.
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
          onExpandAndSend={(message) => {
            // What cannot be sent now stays to be sent later.
            if (!chat.send(message)) setDraft(message)
          }}
        />
        {chat.pending ? (
          <IconButton size="sm" variant="ai" label={t('txChatStop')} onClick={chat.stop}>
            <Square className="size-3 fill-current" />
          </IconButton>
        ) : (
          <IconButton size="sm" variant={draft.trim() ? 'ai' : 'ghost'} label={t('txChatSend')} onClick={send}>
            <ArrowUp className="size-4" />
          </IconButton>
        )}
      </div>
    </div>
  )
}
