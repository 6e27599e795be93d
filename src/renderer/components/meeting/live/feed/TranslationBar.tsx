import { Button } from '@renderer/components/ui/Button'
import { Select, SelectContent, SelectItem, SelectTrigger } from '@renderer/components/ui/Select'
import { Switch } from '@renderer/components/ui/Switch'
import { languageName, useT } from '@renderer/lib/i18n'
import { CAPTION_TRANSLATION_LANGUAGES } from '@renderer/lib/live/cloud/translation/languages'
import { memo, useId } from 'react'
import type { CaptionTranslationControl } from './use-cloud-caption-translation'
import { feedWords } from './words'

const NOTICE_KEYS = {
  failed: 'liveTranslateFailed',
  off: 'liveTranslateOff',
  not_available: 'liveTranslateNotAvailable',
} as const

export const TranslationBar = memo(function TranslationBar({ control }: { control: CaptionTranslationControl }) {
  const { t } = useT(feedWords)
  const id = useId()
  const { state, target, display, captionLanguage } = control

  function pick(code: string) {
    control.setTarget(code)
    if (state.on) control.turnOn(code)
  }

  function toggle(isOn: boolean) {
    if (state.pending) return
    if (isOn) control.turnOn(target)
    else control.turnOff()
  }

  return (
    <>
      {state.on && (
        <Button
          variant="ghost"
          size="sm"
          aria-pressed={display === 'replace'}
          className="aria-pressed:bg-here aria-pressed:text-tx"
          onClick={() => control.setDisplay(display === 'replace' ? 'under' : 'replace')}
        >
          {t('liveTranslateReplace')}
        </Button>
      )}
      <div className="flex items-center gap-2 pe-2 text-small text-tx2">
        <Switch
          id={id}
          checked={state.on}
          aria-busy={state.pending}
          className="aria-busy:opacity-50"
          onCheckedChange={toggle}
        />
        <label htmlFor={id}>{t('liveTranslate')}</label>
        <Select value={target} onValueChange={pick}>
          <SelectTrigger aria-label={t('liveTranslateTarget')} className="h-7 w-32 rounded-chip px-2 text-small" />
          <SelectContent>
            {CAPTION_TRANSLATION_LANGUAGES.filter(({ code }) => code !== captionLanguage).map(({ code, name }) => (
              <SelectItem key={code} value={code}>
                {languageName(code, name)}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
      </div>
      {state.notice && (
        <p role="alert" className="basis-full text-bad text-small">
          {t(NOTICE_KEYS[state.notice])}
        </p>
      )}
    </>
  )
})
