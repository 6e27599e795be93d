/*
 * Lets the person choose the language of live transcription. The choice lives in a store: it is
 * read from there, combined with the language table into what the select shows, and a new pick
 * goes back through pickLiveLanguage. For the cloud, a language that cannot start live also brings
 * up a notice and the offer to record and upload.
 */
import { Select, SelectContent, SelectGroup, SelectItem, SelectTrigger } from '@renderer/components/ui/Select'
import { useEffectiveUiLanguage, useT } from '@renderer/lib/i18n'
import { type LiveLanguageGroup, liveLanguageGroups, liveLanguageView } from '@renderer/lib/live/languages/picker'
import { useLiveLanguages } from '@renderer/lib/live/languages/queries'
import { pickLiveLanguage, useLiveLanguageStore } from '@renderer/meeting/start/live-language'
import { startWords } from '@renderer/meeting/start/words'
import { RecordAndUpload } from './StartBanners'
import { StatusLine } from './StatusLine'
import { startScreenWords } from './start-words'

/** The cloud transcribes only some languages live. This computer makes no such difference. */
export function LiveLanguageSelect({ isForCloud }: { isForCloud: boolean }) {
  const { t } = useT(startScreenWords)
  const start = useT(startWords)
  const uiLanguage = useEffectiveUiLanguage()
  const table = useLiveLanguages()
  const { code, name, canStartLive } = liveLanguageView(
    useLiveLanguageStore((live) => live.language),
    table,
    uiLanguage,
  )
  // Without the cloud each row is given the same live value, so the rows do not differ in it when
  // they are grouped. The spread makes copies and leaves the table as it was.
  const groups = liveLanguageGroups(isForCloud ? table : table.map((row) => ({ ...row, live: 'standard' })), uiLanguage)

  // Headings appear only for the cloud. canStartLive was worked out from the unchanged table, so
  // the notice has to check isForCloud as well.
  return (
    <div className="grid grid-cols-1 gap-2">
      <Select value={code} onValueChange={pickLiveLanguage}>
        <SelectTrigger aria-label={t('startLanguageLabel')} />
        <SelectContent>
          {groups.map(({ label, options }) =>
            label && isForCloud ? (
              <SelectGroup key={label} label={label}>
                <Languages options={options} />
              </SelectGroup>
            ) : (
              <Languages key={label} options={options} />
            ),
          )}
        </SelectContent>
      </Select>
      <div role="status" className="flex flex-wrap items-center gap-x-3 gap-y-2 empty:hidden">
        {isForCloud && !canStartLive && (
          <>
            <StatusLine tone="warn">{start.t('liveNotLiveYetTitle', { language: name })}</StatusLine>
            <RecordAndUpload />
          </>
        )}
      </div>
    </div>
  )
}

/**
 * Returns the bare items without a wrapper, so they sit directly in the list or in their group.
 */
function Languages({ options }: Pick<LiveLanguageGroup, 'options'>) {
  return options.map(({ value, label }) => (
    <SelectItem key={value} value={value}>
      {label}
    </SelectItem>
  ))
}
