import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import { isEnter } from '@renderer/lib/keys'
import { useReaderPage } from '@renderer/lib/reader/page'
import { Send, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { readerFrameWords } from './words'

export const ASK_BAR_ID = 'reader-ask'

/** A question typed here is asked in the recording's chat. */
export function AskBar() {
  const { t } = useT(readerFrameWords)
  const { ask } = useReaderPage()
  const [question, setQuestion] = useState('')

  function send() {
    if (!question.trim()) return
    ask(question.trim())
    setQuestion('')
  }

  return (
    <div className="flex h-11 min-w-0 flex-1 items-center gap-2 rounded-row bg-fill ps-3.5 pe-1.5 focus-within:inset-ring focus-within:inset-ring-acctx">
      <Sparkles aria-hidden className="size-4 shrink-0 text-aitx" />
      <input
        id={ASK_BAR_ID}
        type="text"
        dir="auto"
        value={question}
        aria-label={t('readerAsk')}
        placeholder={t('readerAsk')}
        onChange={(event) => setQuestion(event.target.value)}
        onKeyDown={(event) => isEnter(event.nativeEvent) && send()}
        className="min-w-0 flex-1 bg-transparent outline-none placeholder:text-tx2"
      />
      {question.trim() && (
        <IconButton size="sm" label={t('readerAskSend')} onClick={send}>
          <Send className="rtl:-scale-x-100" />
        </IconButton>
      )}
    </div>
  )
}
