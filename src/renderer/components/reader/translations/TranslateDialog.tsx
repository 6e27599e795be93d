import { LanguageSelect } from '@renderer/components/language/LanguageSelect'
import { QWEN3_TARGET_LANGUAGES } from '@renderer/components/language/languages'
import { useT } from '@renderer/lib/i18n'
import { useState } from 'react'
import { FormDialog } from '../FormDialog'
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
  const [language, setLanguage] = useState<string>()

  function start() {
    if (!language) return
    // First, as the start may ask for the consent to cloud AI.
    onClose()
    onStart(language)
  }

  return (
    <FormDialog
      title={t('readerTranslateTitle')}
      body={t('readerTranslateBody')}
      action={t('readerTranslateStart')}
      canSubmit={language !== undefined}
      onSubmit={start}
      onCancel={onClose}
    >
      <LanguageSelect
        aria-label={t('readerTranslateTo')}
        placeholder={t('readerTranslateChoose')}
        options={QWEN3_TARGET_LANGUAGES.filter(
          ({ value }) => !taken.some((language) => isSameLanguage(language, value)),
        )}
        value={language}
        onChange={setLanguage}
      />
    </FormDialog>
  )
}
