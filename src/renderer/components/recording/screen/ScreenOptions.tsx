/*
 * Lets the person set sound, automatic screenshots, quality, language and collections for a screen
 * recording. There is no save step: each control writes its change straight into the store it
 * reads from, and the new value comes back through that store. Sound and quality live in the
 * recording store, the language in the engine store and the collections in a store of their own.
 */
import { CollectionsField } from '@renderer/components/collections/CollectionsField'
import { LanguageSelect } from '@renderer/components/language/LanguageSelect'
import { LANGUAGES } from '@renderer/components/language/languages'
import { Select, SelectContent, SelectItem, SelectTrigger } from '@renderer/components/ui/Select'
import { Switch } from '@renderer/components/ui/Switch'
import { useStartCollections } from '@renderer/lib/collections/start-collections'
import { useT } from '@renderer/lib/i18n'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useScreenEngineStore } from '@renderer/lib/screen/session/start-options'
import type { QualityPreset } from '@shared/recordings/screen-session'
import type { LanguageOption } from '@shared/text/languages'
import { findLiveLanguage } from '@shared/text/live-languages'
import { MeetingMicPicker } from '../meeting/MeetingMicPicker'
import { Option, RecordingOptions } from '../RecordingOptions'
import { SwitchLine } from '../SwitchLine'
import { AutoShotsSwitch } from './AutoShotsSwitch'
import { screenTabWords } from './words'

/**
 * The order here is the order in the menu. Each entry is stored whole, while the label takes only
 * the part before the hyphen: '1080p-30' is shown with '1080p'.
 */
const QUALITIES: QualityPreset[] = ['4k-30', '1080p-30', '720p-30', '480p-30']

export function ScreenOptions() {
  const { t } = useT(screenTabWords)
  // Each switch passes only its own field to setAudioConfig, such as { microphone: true }, and
  // leaves it to the store to combine that with the other one.
  const { audioConfig, setAudioConfig, qualityPreset } = useScreenRecordingStore()
  const { language, pickLanguage } = useScreenEngineStore()
  const collections = useStartCollections(({ picked }) => picked)
  // The microphone picker with its level meter is mounted only while the microphone is on. The
  // quality select hands back a plain string, and the cast to QualityPreset holds because its
  // items come from QUALITIES alone.
  return (
    <RecordingOptions title={t('screenOptions')}>
      <Option label={t('screenOptionMicrophone')}>
        <div className="flex gap-3">
          <Switch
            aria-label={t('screenOptionMicrophone')}
            className="my-2"
            checked={audioConfig.microphone}
            onCheckedChange={(microphone) => setAudioConfig({ microphone })}
          />
          {audioConfig.microphone && <MeetingMicPicker showLevelMeter className="flex-1" />}
        </div>
      </Option>
      <Option label={t('screenOptionSystem')}>
        <SwitchLine
          label={t('screenOptionSystemNote')}
          checked={audioConfig.systemAudio}
          onChange={(systemAudio) => setAudioConfig({ systemAudio })}
        />
      </Option>
      <Option label={t('screenOptionAutoShots')}>
        <AutoShotsSwitch />
      </Option>
      <Option label={t('screenOptionQuality')}>
        <Select
          value={qualityPreset}
          onValueChange={(preset) => useScreenRecordingStore.setState({ qualityPreset: preset as QualityPreset })}
        >
          <SelectTrigger aria-label={t('screenOptionQuality')} />
          <SelectContent>
            {QUALITIES.map((preset) => (
              <SelectItem key={preset} value={preset}>
                {t('screenOptionQualityValue', { lines: preset.split('-')[0] ?? '' })}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
      </Option>
      <Option label={t('screenOptionLanguage')}>
        <LanguageSelect
          aria-label={t('screenOptionLanguage')}
          value={language}
          options={withLanguage(language)}
          onChange={pickLanguage}
        />
      </Option>
      <Option label={t('screenOptionCollections')}>
        <CollectionsField value={collections} onChange={(picked) => useStartCollections.setState({ picked })} />
      </Option>
    </RecordingOptions>
  )
}

/** One that the person chose for a meeting may be missing in the short list. */
function withLanguage(value: string): readonly LanguageOption[] {
  // Compares exact values, so a code that differs from the listed one in any character counts as
  // missing.
  const isListed = LANGUAGES.some((option) => option.value === value)
  // A listed value returns the shared list itself. Otherwise a new array is built with the value
  // at the end, so LANGUAGES is not changed and the select can still show the current choice. The
  // label is the name found among the live languages, or the bare value when there is none.
  return isListed ? LANGUAGES : [...LANGUAGES, { value, label: findLiveLanguage(value)?.name ?? value }]
}
