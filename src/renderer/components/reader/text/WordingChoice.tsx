/*
 * Draws a switch between the original wording and its translation; it keeps no state, so the
 * parent holds `value` and has to pass back what `onChange` reports.
 */
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { useT } from '@renderer/lib/i18n'
import { readerWords } from '../words'

export type Wording = 'original' | 'translation'

export function WordingChoice({ value, onChange }: { value: Wording; onChange(value: Wording): void }) {
  const { t } = useT(readerWords)
  return (
    <SegmentedControl aria-label={t('readerWording')} value={value} onValueChange={onChange}>
      <Segment value="original">{t('readerOriginal')}</Segment>
      <Segment value="translation">{t('readerTranslation')}</Segment>
    </SegmentedControl>
  )
}
