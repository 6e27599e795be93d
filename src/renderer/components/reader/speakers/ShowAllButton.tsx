import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { speakerColumnWords } from './words'

interface ShowAllButtonProps {
  showsAll: boolean
  count: number
  onChange(showsAll: boolean): void
}

/** Below a list of which the side column shows only the beginning. */
export function ShowAllButton({ showsAll, count, onChange }: ShowAllButtonProps) {
  const { t } = useT(speakerColumnWords)
  return (
    <Button
      variant="ghost"
      size="sm"
      className="-ms-2.5 self-start"
      aria-expanded={showsAll}
      onClick={() => onChange(!showsAll)}
    >
      {showsAll ? t('meetingRecoveryShowLess') : t('folderTreeShowAll', { count })}
    </Button>
  )
}
