/*
 * Lets the person set the size, opacity, theme and flow of the captions and shows a sample in the
 * chosen look. The settings and the function that changes them come from one hook; until the
 * settings are there, a placeholder takes their place. Each control sends just its own field, and
 * the new value comes back through the settings, which redraws the sample and the controls
 * together.
 */
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { useT } from '@renderer/lib/i18n'
import { useCaptionSettings } from '@renderer/lib/live/caption-settings'
import type { CaptionSettings } from '@shared/captions/frame'
import {
  CAPTION_FLOWS,
  CAPTION_FONT_PX_MAX,
  CAPTION_FONT_PX_MIN,
  CAPTION_FONT_PX_STEP,
  CAPTION_LINE_HEIGHT,
  CAPTION_OPACITY_MAX,
  CAPTION_OPACITY_MIN,
} from '@shared/captions/settings'
import { DesktopRange, DesktopSegments, SettingsRows } from '../rows'
import { SettingsCard } from '../SettingsCard'
import { recordingSettingsWords } from './words'

/**
 * The order here is the order of the buttons. LOOKS is indexed by the stored theme, so each theme
 * that can be stored needs an entry there, or the sample loses its look.
 */
const THEMES = ['dark', 'light'] as const
const LOOKS = { dark: 'graphite', light: 'paper' } as const

/** The captions window has no keyboard, because it must not take it from the call. So its look is set here, too. */
export function CaptionsCard() {
  const { t } = useT(recordingSettingsWords)
  // The controls need real values to start from, so they are not rendered before settings is
  // filled.
  const { settings, change } = useCaptionSettings()
  return (
    <SettingsCard title={t('settingsCaptions')} note={t('settingsCaptionsNote')}>
      {settings ? <CaptionsLook settings={settings} change={change} /> : <Skeleton className="h-80" />}
    </SettingsCard>
  )
}

interface CaptionsLookProps {
  settings: CaptionSettings
  /**
   * Takes a part of the settings: { opacity: 0.8 } says nothing about size, theme or flow.
   */
  change(changes: Partial<CaptionSettings>): void
}

function CaptionsLook({ settings: { fontPx, opacity, theme, flow }, change }: CaptionsLookProps) {
  const { t } = useT(recordingSettingsWords)
  // The sample uses the shared line height and the raw opacity between its bounds. It is hidden
  // from screen readers, and its height is capped, so large text is cut off instead of pushing the
  // controls down. The percentage is rounded because binary fractions are not exact: 0.58 * 100
  // gives 57.99999999999999, which is shown as 58.
  return (
    <>
      <div
        aria-hidden
        data-look-scope={LOOKS[theme]}
        className="max-h-44 overflow-hidden rounded-row border bg-pop px-5 py-4 text-tx"
        style={{ fontSize: fontPx, lineHeight: CAPTION_LINE_HEIGHT, opacity }}
      >
        {t('settingsCaptionsSample')}
      </div>
      <SettingsRows>
        <DesktopRange
          id="caption-size"
          label={t('settingsCaptionsSize')}
          min={CAPTION_FONT_PX_MIN}
          max={CAPTION_FONT_PX_MAX}
          step={CAPTION_FONT_PX_STEP}
          value={fontPx}
          shown={t('settingsCaptionsPixels', { size: fontPx })}
          onChange={(size) => change({ fontPx: size })}
        />
        <DesktopRange
          id="caption-opacity"
          label={t('settingsCaptionsOpacity')}
          description={t('settingsCaptionsOpacityNote')}
          min={CAPTION_OPACITY_MIN}
          max={CAPTION_OPACITY_MAX}
          step={0.02}
          value={opacity}
          shown={t('settingsCaptionsPercent', { percent: Math.round(opacity * 100) })}
          onChange={(value) => change({ opacity: value })}
        />
        <DesktopSegments
          id="caption-theme"
          label={t('settingsCaptionsTheme')}
          value={theme}
          options={THEMES.map((value) => ({ value, label: t('settingsCaptionsThemeName', { theme: value }) }))}
          onChange={(value) => change({ theme: value })}
        />
        <DesktopSegments
          id="caption-flow"
          label={t('settingsCaptionsFlow')}
          description={t('settingsCaptionsFlowNote')}
          value={flow}
          options={CAPTION_FLOWS.map((value) => ({ value, label: t('settingsCaptionsFlowName', { flow: value }) }))}
          onChange={(value) => change({ flow: value })}
        />
      </SettingsRows>
    </>
  )
}
