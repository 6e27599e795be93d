import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import { COVERAGE_MAP_MODES, useCoverageMapMode } from '@renderer/meeting/ai/coverage/mode'
import { RefreshCw, SlidersHorizontal } from 'lucide-react'
import { assistWords } from '../words'

const MODE_LABELS = {
  often: 'meetingCoverageOften',
  standard: 'meetingCoverageStandard',
  rarely: 'meetingCoverageRarely',
  off: 'meetingCoverageOff',
} as const

const MODE_DESCRIPTIONS = {
  often: 'meetingCoverageOftenDetail',
  standard: 'meetingCoverageStandardDetail',
  rarely: 'meetingCoverageRarelyDetail',
  off: 'meetingCoverageOffDetail',
} as const

export function CoverageModeMenu({ canScan, onScanNow }: { canScan: boolean; onScanNow(): void }) {
  const { t } = useT(assistWords)
  const [mode, setMode] = useCoverageMapMode()
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <IconButton size="sm" label={t('meetingCoverageMenu')}>
          <SlidersHorizontal className="size-3.5" />
        </IconButton>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem disabled={!canScan} onSelect={onScanNow}>
          <RefreshCw />
          {t('meetingCoverageScanNow')}
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuRadioGroup value={mode}>
          {COVERAGE_MAP_MODES.map((each) => (
            <DropdownMenuRadioItem key={each} value={each} onSelect={() => setMode(each)}>
              <span>
                {t(MODE_LABELS[each])}
                <span className="block text-note text-tx3">{t(MODE_DESCRIPTIONS[each])}</span>
              </span>
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
