import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import {
  applyLook,
  currentLook,
  DARK_LOOKS,
  DEFAULT_LOOKS,
  LIGHT_LOOKS,
  type Look,
  lookFor,
} from '@renderer/lib/appearance'
import { LOOK_NAMES } from '@renderer/lib/appearance/look-names'
import { useThemeStore } from '@renderer/lib/appearance/theme-store'
import { lookWords } from '@renderer/lib/appearance/words'
import { previewUiLanguage, useEffectiveUiLanguage, useT } from '@renderer/lib/i18n'
import { useEffect, useState } from 'react'
import { ButtonSamples } from './samples/ButtonSamples'
import { ChartSamples } from './samples/ChartSamples'
import { FieldSamples } from './samples/FieldSamples'
import { OverlaySamples } from './samples/OverlaySamples'
import { StatusSamples } from './samples/StatusSamples'
import { SurfaceSamples } from './samples/SurfaceSamples'
import { TextSamples } from './samples/TextSamples'
import { WaitingSamples } from './samples/WaitingSamples'
import { kitPageWords } from './words'

/** Every control in every state. The look and the language chosen here end with the page and are stored nowhere. */
export default function KitPage() {
  const { t } = useT(kitPageWords)
  return (
    <div className="@container flex h-full min-h-0 flex-1 flex-col">
      <header className="flex flex-wrap items-center gap-3 px-gutter py-5">
        <h1 className="me-auto font-strong text-title">{t('title')}</h1>
        <LookSwitch />
        <LanguageSwitch />
      </header>
      <div className="relative min-h-0 flex-1 overflow-y-auto px-gutter pt-1 pb-8">
        <div className="@2xl:columns-2 @6xl:columns-3 gap-11">
          <ButtonSamples />
          <FieldSamples />
          <OverlaySamples />
          <StatusSamples />
          <WaitingSamples />
          <SurfaceSamples />
          <ChartSamples />
          <TextSamples />
        </div>
      </div>
    </div>
  )
}

function LookSwitch() {
  const { t } = useT(lookWords)
  const theme = useThemeStore(({ resolvedTheme }) => resolvedTheme)
  const [look, setLook] = useState<Look>(() => currentLook() ?? lookFor(DEFAULT_LOOKS, theme))

  useEffect(() => {
    const before = currentLook()
    applyLook(look)
    return () => {
      if (currentLook() === look) applyLook(before)
    }
  }, [look])

  return (
    <SegmentedControl aria-label={t('appearance')} value={look} onValueChange={setLook}>
      {[...LIGHT_LOOKS, ...DARK_LOOKS].map((option) => (
        <Segment key={option} value={option}>
          {t(LOOK_NAMES[option])}
        </Segment>
      ))}
    </SegmentedControl>
  )
}

function LanguageSwitch() {
  const { t } = useT(kitPageWords)
  const language = useEffectiveUiLanguage()
  useEffect(() => () => previewUiLanguage(null), [])

  return (
    <SegmentedControl aria-label={t('words')} value={language} onValueChange={previewUiLanguage}>
      <Segment value="en">{t('english')}</Segment>
      <Segment value="de">{t('longWords')}</Segment>
      <Segment value="ar">{t('rightToLeft')}</Segment>
    </SegmentedControl>
  )
}
