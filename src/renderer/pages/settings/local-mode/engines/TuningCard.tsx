/*
 * Lets the user tune the local engines, with one button that puts the recommended values back.
 * Threads, processors and graphics layers are each kept as a pair of settings, one that says
 * automatic or not and one with the manual text; the card folds such a pair into a single field,
 * where empty means automatic. Those fields, the idle time, the memory-mapping choice and the
 * reset write through `save`, which starts all writes of a change together. The switches and the
 * speed mode change one setting each and go through the shared helper instead.
 */
import { Button } from '@renderer/components/ui/Button'
import { Input } from '@renderer/components/ui/Input'
import { useT } from '@renderer/lib/i18n'
import { setDesktopSetting, useDesktopSetting } from '@renderer/lib/settings'
import type { SettingKey, SettingValue } from '@shared/settings'
import { useId } from 'react'
import { DesktopSegments, DesktopToggle, SettingsRow, SettingsRows } from '../../rows'
import { SettingsCard } from '../../SettingsCard'
import { notifyNotSaved, updateDesktopSetting } from '../../save-setting'
import { engineWords } from './words'

/**
 * Ties each key to the values of that very setting, so a value meant for another key does not
 * compile.
 */
type Changes = { [Key in SettingKey]?: SettingValue<Key> }

/**
 * The reset writes this whole set, emptying the manual texts as well as turning the automatic
 * flags on. `satisfies` checks the entries without widening them. The idle time also serves as the
 * placeholder of its field.
 */
const RECOMMENDED = {
  cpu_threads_auto: 'true',
  cpu_threads_manual: '',
  whisper_processors_auto: 'true',
  whisper_processors_manual: '',
  whisper_speed_mode: 'fast',
  qwen3_enrich_deterministic: 'true',
  qwen3_gpu_layers_auto: 'true',
  qwen3_gpu_layers_manual: '',
  qwen3_use_mmap_auto: 'true',
  qwen3_use_mmap_manual: 'true',
  qwen3_warm_at_boot: 'true',
  qwen3_idle_unload_min: '10',
} satisfies Changes

const MMAP_MODES = ['auto', 'true', 'false'] as const
/**
 * The order here is the order of the segments on the card, and each value also picks its label.
 */
const SPEED_MODES = ['fast', 'accurate'] as const

export function TuningCard() {
  const { t } = useT(engineWords)
  // Kept in a variable because the row needs the value twice, in the field and for the warning.
  const processors = useManualValue('whisper_processors')
  const gpuLayers = useManualValue('qwen3_gpu_layers')
  // Anything but `accurate`, a missing setting included, shows as `fast`.
  const speedMode = useDesktopSetting('whisper_speed_mode') === 'accurate' ? 'accurate' : 'fast'
  return (
    <SettingsCard
      title={t('localTabTuningTitle')}
      note={t('localTabTuningNote')}
      control={<Button onClick={() => save(RECOMMENDED)}>{t('localTabResetTuning')}</Button>}
    >
      <SettingsRows>
        <ManualRow
          label={t('localTabThreads')}
          description={t('localTabThreadsNote')}
          {...useManualValue('cpu_threads')}
        />
        <ManualRow
          label={t('localTabProcessors')}
          description={t('localTabProcessorsNote')}
          warning={
            isProcessorCount(processors.value) ? null : t('localTabProcessorsInvalid', { value: processors.value })
          }
          {...processors}
        />
        <ManualRow
          label={t('localTabGpuLayers')}
          description={t('localTabGpuLayersNote')}
          warning={isLayerCount(gpuLayers.value) ? null : t('localTabGpuLayersInvalid', { value: gpuLayers.value })}
          {...gpuLayers}
        />
        <DesktopSegments
          id="speed-mode"
          label={t('localTabSpeedMode')}
          description={t('localTabSpeedModeNote')}
          value={speedMode}
          options={SPEED_MODES.map((value) => ({ value, label: t('localTabSpeedModeName', { mode: value }) }))}
          onChange={(mode) => updateDesktopSetting('whisper_speed_mode', mode)}
        />
        <MmapRow />
        <FlagRow setting="qwen3_enrich_deterministic" label="localTabDeterministic" note="localTabDeterministicNote" />
        <FlagRow setting="qwen3_warm_at_boot" label="localTabWarmUp" note="localTabWarmUpNote" />
        <ManualRow
          label={t('localTabIdleUnload')}
          description={t('localTabIdleUnloadNote')}
          value={useDesktopSetting('qwen3_idle_unload_min') ?? ''}
          placeholder={RECOMMENDED.qwen3_idle_unload_min}
          onChange={(minutes) => save({ qwen3_idle_unload_min: minutes as SettingValue<'qwen3_idle_unload_min'> })}
        />
      </SettingsRows>
    </SettingsCard>
  )
}

/**
 * Three choices stand over two settings. Choosing `false` writes the manual value and turns
 * automatic off in one save; choosing `auto` touches only the automatic flag, so the manual value
 * stays stored.
 */
function MmapRow() {
  const { t } = useT(engineWords)
  // Only a stored `false` ends automatic, so a setting that was never written counts as automatic.
  const isAutomatic = useDesktopSetting('qwen3_use_mmap_auto') !== 'false'
  const manual = useDesktopSetting('qwen3_use_mmap_manual') === 'false' ? 'false' : 'true'
  return (
    <DesktopSegments
      id="mmap"
      label={t('localTabMmap')}
      description={t('localTabMmapNote')}
      value={isAutomatic ? 'auto' : manual}
      options={MMAP_MODES.map((value) => ({ value, label: t('localTabMmapName', { mode: value }) }))}
      onChange={(mode) =>
        save(
          mode === 'auto'
            ? { qwen3_use_mmap_auto: 'true' }
            : { qwen3_use_mmap_manual: mode, qwen3_use_mmap_auto: 'false' },
        )
      }
    />
  )
}

/**
 * The unions limit the row to settings that count as on unless they hold `false`. A missing value
 * is on, and " FALSE " is off, because the text is trimmed and lowercased first.
 */
function FlagRow(row: {
  setting: 'qwen3_enrich_deterministic' | 'qwen3_warm_at_boot'
  label: 'localTabDeterministic' | 'localTabWarmUp'
  note: 'localTabDeterministicNote' | 'localTabWarmUpNote'
}) {
  const { t } = useT(engineWords)
  return (
    <DesktopToggle
      id={row.setting}
      label={t(row.label)}
      description={t(row.note)}
      checked={useDesktopSetting(row.setting)?.trim().toLowerCase() !== 'false'}
      onChange={(isOn) => updateDesktopSetting(row.setting, `${isOn}`)}
    />
  )
}

interface ManualRowProps {
  label: string
  description: string
  value: string
  /**
   * Where it is left out, an empty field shows the word for automatic.
   */
  placeholder?: string
  /** The value is stored all the same. */
  warning?: string | null
  /**
   * Called with the raw text at each change of the field, so a half-typed number is passed on too.
   */
  onChange(value: string): void
}

function ManualRow({ label, description, value, placeholder, warning, onChange }: ManualRowProps) {
  const { t } = useT(engineWords)
  // Ties the label to its field. The row is drawn several times on the card, so a fixed id would
  // clash.
  const id = useId()
  return (
    <SettingsRow
      label={label}
      htmlFor={id}
      description={
        <>
          <span className="block">{description}</span>
          {warning && (
            <span role="alert" className="text-warn">
              {warning}
            </span>
          )}
        </>
      }
    >
      <Input
        id={id}
        className="w-28"
        value={value}
        placeholder={placeholder ?? t('localTabAutomatic')}
        aria-invalid={Boolean(warning)}
        onChange={(event) => onChange(event.target.value)}
      />
    </SettingsRow>
  )
}

/** An empty text stands for the automatic value. */
function useManualValue(name: 'cpu_threads' | 'whisper_processors' | 'qwen3_gpu_layers') {
  const isManual = useDesktopSetting(`${name}_auto`) === 'false'
  const manual = useDesktopSetting(`${name}_manual`) ?? ''
  // A manual text left over from before stays hidden while automatic is on, or the field would
  // show a number that is not in use.
  return {
    value: isManual ? manual : '',
    // Both settings go into one save so that they agree. "04" stores that text and turns automatic
    // off; an empty or blank text turns it on again.
    onChange: (value: string) =>
      save({ [`${name}_manual`]: value, [`${name}_auto`]: value.trim() ? 'false' : 'true' } as Changes),
  }
}

/** All at once: a first digit that shows only after a reply would be lost to the second one. */
async function save(changes: Changes): Promise<void> {
  // `map` calls the setter for each entry before any reply is awaited. When "12" is typed, the "1"
  // is thus already in the field as the "2" comes; otherwise the field would be redrawn empty and
  // keep just the "2".
  const writes = Object.entries(changes).map(([key, value]) => setDesktopSetting(key as SettingKey, value as never))
  // The first write that fails brings one notice for the whole change. The others are not taken
  // back, so part of a change may be stored. The failure ends here, and callers need not handle
  // it.
  await Promise.all(writes).catch((error: unknown) => {
    console.warn('[SettingsV2] tuning not saved:', error)
    notifyNotSaved()
  })
}

/**
 * Empty passes as automatic. "12" passes, while "0" and "04" do not, since the first digit has to
 * be 1 to 9.
 */
function isProcessorCount(value: string): boolean {
  return value.trim() === '' || /^[1-9]\d*$/.test(value.trim())
}

/**
 * Unlike the processor count, this accepts 0 and the words `max` and `cpu`, in either case, so
 * "MAX" passes. "04" still fails.
 */
function isLayerCount(value: string): boolean {
  return value.trim() === '' || /^(max|cpu|0|[1-9]\d*)$/i.test(value.trim())
}
