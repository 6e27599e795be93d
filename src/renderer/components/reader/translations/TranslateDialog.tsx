import { LanguageSelect } from '@renderer/components/language/LanguageSelect'
import { QWEN3_TARGET_LANGUAGES } from '@renderer/components/language/languages'
import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { commonWords, useT } from '@renderer/lib/i18n'
import { type FormEvent, useState } from 'react'
import { isSameLanguage } from './language-tabs'
import { translationWords } from './words'

interface TranslateDialogProps {
  /** In which it can be read already. */
  taken: string[]
  onClose(): void
  onStart(language: string): void
}

/** Has the cloud translate the recording. */
export function TranslateDialog({ taken, onClose, onStart }: TranslateDialogProps) {
  const { t } = useT(translationWords)
  const common = useT(commonWords)
  const [language, setLanguage] = useState<string>()

  function onSubmit(event: FormEvent) {
    event.preventDefault()
    if (!language) return
    // First, as the start may ask for the consent to cloud AI.
    onClose()
    onStart(language)
  }

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <form onSubmit={onSubmit} className="contents">
          <DialogHeader>
            <DialogTitle>{t('readerTranslateTitle')}</DialogTitle>
            <DialogDescription>{t('readerTranslateBody')}</DialogDescription>
          </DialogHeader>
          <LanguageSelect
            aria-label={t('readerTranslateTo')}
            placeholder={t('readerTranslateChoose')}
            options={QWEN3_TARGET_LANGUAGES.filter(
              ({ value }) => !taken.some((language) => isSameLanguage(language, value)),
            )}
            value={language}
            onChange={setLanguage}
          />
          <DialogFooter>
            <Button variant="ghost" onClick={onClose}>
              {common.t('cancel')}
            </Button>
            <Button type="submit" variant="main" disabled={!language}>
              {t('readerTranslateStart')}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
