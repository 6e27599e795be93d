import { Button } from '@renderer/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { useT } from '@renderer/lib/i18n'
import { SUMMARY_DETAILS, type SummaryDetail } from '@shared/cloud/preferences'
import { SUMMARY_STYLES, type SummaryStyle } from '@shared/summary/styles'
import { ChevronDown, RotateCw } from 'lucide-react'
import { useState } from 'react'
import type { RegenerateChoice } from './regenerate'
import { summaryWords } from './words'

interface RegenerateAsMenuProps {
  /** Beside a button that writes it on this computer. */
  label?: string
  initial: RegenerateChoice
  busy: boolean
  disabled?: boolean
  onRegenerate(choice: RegenerateChoice): void
}

/** Picking a style changes nothing yet: the menu stays open until the last entry is chosen. */
export function RegenerateAsMenu({ label, initial, busy, disabled, onRegenerate }: RegenerateAsMenuProps) {
  const { t } = useT(summaryWords)
  const [{ style, detail }, setChoice] = useState(initial)
  const stayOpen = (event: Event) => event.preventDefault()
  return (
    <DropdownMenu onOpenChange={(isOpen) => isOpen && setChoice(initial)}>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" size="sm" loading={busy} disabled={disabled}>
          {!label && <RotateCw aria-hidden className="size-3.5" />}
          {busy ? t('v2SummaryRegenerating') : (label ?? t('v2SummaryWriteAgain'))}
          <ChevronDown aria-hidden className="size-3.5" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start">
        <DropdownMenuLabel>{t('v2SummaryStyle')}</DropdownMenuLabel>
        <DropdownMenuRadioGroup
          value={style}
          onValueChange={(value) => setChoice({ style: value as SummaryStyle, detail })}
        >
          {SUMMARY_STYLES.map((each) => (
            <DropdownMenuRadioItem key={each} value={each} onSelect={stayOpen}>
              {t('v2SummaryStyleName', { style: each })}
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
        <DropdownMenuSeparator />
        <DropdownMenuLabel>{t('v2SummaryDetail')}</DropdownMenuLabel>
        <DropdownMenuRadioGroup
          value={detail}
          onValueChange={(value) => setChoice({ style, detail: value as SummaryDetail })}
        >
          {SUMMARY_DETAILS.map((each) => (
            <DropdownMenuRadioItem key={each} value={each} onSelect={stayOpen}>
              {t('v2SummaryDetailName', { detail: each })}
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
        <DropdownMenuSeparator />
        <DropdownMenuItem onSelect={() => onRegenerate({ style, detail })}>{t('v2SummaryRegenerate')}</DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
