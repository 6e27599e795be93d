import { RadioCard, RadioGroup } from '@renderer/components/ui/RadioGroup'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { DARK_LOOKS, LIGHT_LOOKS, type Look } from '@renderer/lib/appearance'
import { LOOK_NAMES } from '@renderer/lib/appearance/look-names'
import { type ResolvedTheme, type ThemeMode, useThemeStore } from '@renderer/lib/appearance/theme-store'
import { useT } from '@renderer/lib/i18n'
import { Check, Monitor, Moon, Sun } from 'lucide-react'
import { SettingsCard } from '../SettingsCard'
import { notifyNotSaved } from '../save-setting'
import { settingsWords } from '../words'
import { LookPreview } from './LookPreview'
import { useLookPicker } from './use-look-picker'

export function AppearanceCard() {
  const { t } = useT(settingsWords)
  const { looks, pick } = useLookPicker()
  return (
    <SettingsCard title={t('appearance')} note={t('appearanceNote')} control={<ThemeModeSwitch />}>
      <LookGroup theme="light" chosen={looks.light} onPick={pick} />
      <LookGroup theme="dark" chosen={looks.dark} onPick={pick} />
    </SettingsCard>
  )
}

function ThemeModeSwitch() {
  const { t } = useT(settingsWords)
  const { mode, setMode } = useThemeStore()

  function choose(next: ThemeMode) {
    setMode(next).catch((error: unknown) => {
      console.error('[Settings] the theme was not stored:', error)
      notifyNotSaved()
    })
  }

  return (
    <SegmentedControl aria-label={t('theme')} value={mode} onValueChange={choose}>
      <Segment value="system">
        <Monitor className="size-3.5" />
        {t('themeSystem')}
      </Segment>
      <Segment value="light">
        <Sun className="size-3.5" />
        {t('themeLight')}
      </Segment>
      <Segment value="dark">
        <Moon className="size-3.5" />
        {t('themeDark')}
      </Segment>
    </SegmentedControl>
  )
}

const LOOK_GROUPS = {
  light: { name: 'lightLook', looks: LIGHT_LOOKS },
  dark: { name: 'darkLook', looks: DARK_LOOKS },
} as const

interface LookGroupProps {
  theme: ResolvedTheme
  chosen: Look
  onPick: (look: Look) => void
}

function LookGroup({ theme, chosen, onPick }: LookGroupProps) {
  const { t } = useT(settingsWords)
  const isShown = useThemeStore(({ resolvedTheme }) => resolvedTheme === theme)
  const { name, looks } = LOOK_GROUPS[theme]
  return (
    <div>
      <div className="mb-2 flex items-baseline gap-2">
        <h3 className="font-label">{t(name)}</h3>
        {isShown && <span className="text-small text-tx3">{t('lookShownNow')}</span>}
      </div>
      <RadioGroup
        aria-label={t(name)}
        value={chosen}
        onValueChange={onPick}
        className="grid grid-cols-[repeat(auto-fit,minmax(7.5rem,1fr))] gap-3"
      >
        {looks.map((look) => (
          <RadioCard key={look} value={look} className="p-1.5">
            <LookPreview look={look} />
            <span className="wrap-anywhere flex items-center justify-between gap-2 px-2 pt-2 pb-1 font-label">
              {t(LOOK_NAMES[look])}
              {look === chosen && <Check className="text-acctx" />}
            </span>
          </RadioCard>
        ))}
      </RadioGroup>
    </div>
  )
}
