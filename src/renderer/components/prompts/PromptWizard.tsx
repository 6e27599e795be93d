import { Alert } from '@renderer/components/ui/Alert'
import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { Textarea } from '@renderer/components/ui/Textarea'
import { useLeaveQuestion } from '@renderer/components/ui/use-leave-question'
import { structurePromptWithWizard } from '@renderer/lib/ai/prompt-requests'
import { ensureAIConsent } from '@renderer/lib/consent'
import { explainOrQuote } from '@renderer/lib/errors'
import { commonWords, useT } from '@renderer/lib/i18n'
import type { PromptWizardReply } from '@shared/cloud/prompts'
import { Sparkles } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { promptWords } from './words'

interface PromptWizardProps {
  /** Opens the editor with what was written. */
  onWritten(prompt: PromptWizardReply): void
  onClose(): void
}

/** Turns a rough request into a prompt. What was typed stays when it fails. */
export function PromptWizard({ onWritten, onClose }: PromptWizardProps) {
  const { t } = useT(promptWords)
  const common = useT(commonWords)
  const [text, setText] = useState('')
  const { leave, question } = useLeaveQuestion(text.trim() !== '', onClose)
  const [isProcessing, setProcessing] = useState(false)
  const [error, setError] = useState<string | null>(null)

  const isOpen = useRef(false)
  useEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])

  async function run() {
    if (isProcessing) return
    if (!text.trim()) return setError(t('promptWizardEmptyError'))
    setProcessing(true)
    setError(null)
    try {
      if (!(await ensureAIConsent(t('promptWizardConsent')))) return setError(t('promptWizardRefused'))
      const written = await structurePromptWithWizard(text.trim(), 'fast')
      // Whoever has closed it may be writing something else by now.
      if (isOpen.current) onWritten(written)
    } catch (failure) {
      console.warn('Wizard error:', failure)
      setError(explainOrQuote(failure) || t('promptWizardFailed'))
    } finally {
      setProcessing(false)
    }
  }

  return (
    <Dialog open onOpenChange={leave}>
      <DialogContent onInteractOutside={(event) => text && event.preventDefault()}>
        <DialogHeader>
          <DialogTitle>{t('promptWizardTitle')}</DialogTitle>
          <DialogDescription>{t('promptWizardBody')}</DialogDescription>
        </DialogHeader>
        <Textarea
          autoFocus
          dir="auto"
          aria-label={t('promptWizardField')}
          placeholder={t('promptWizardField')}
          className="min-h-30"
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        {error && <Alert variant="destructive">{error}</Alert>}
        <DialogFooter>
          <Button variant="ghost" onClick={onClose}>
            {common.t('cancel')}
          </Button>
          <Button variant="ai" loading={isProcessing} onClick={run}>
            <Sparkles />
            {t('promptWizardRun')}
          </Button>
        </DialogFooter>
        {question}
      </DialogContent>
    </Dialog>
  )
}
