import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { Popover, PopoverContent, PopoverTrigger } from '@renderer/components/ui/Popover'
import { useT } from '@renderer/lib/i18n'
import type { MeetingTemplate } from '@shared/cloud/templates'
import { Ban, Check, ChevronDown, Layers, Settings2 } from 'lucide-react'
import { useRef, useState } from 'react'
import { TemplateBrowserModal } from './TemplateBrowserModal'
import { TemplateList, TemplateRow } from './TemplateList'
import { templateWords } from './words'

interface TemplatePickerProps {
  /** Without an id it is known by its name. */
  selected: { id?: string; name: string } | null
  onSelect: (template: MeetingTemplate | null) => void
  disabled?: boolean
  /** On the button while none is selected. */
  placeholder?: string
}

/** Chooses the template of a meeting. The list is loaded when it is first opened. */
export function TemplatePicker({ selected, onSelect, disabled, placeholder }: TemplatePickerProps) {
  const { t } = useT(templateWords)
  const trigger = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState<'list' | 'browser' | null>(null)
  const isSelected = ({ id, name }: MeetingTemplate) => (selected?.id ? selected.id === id : selected?.name === name)

  function select(template: MeetingTemplate | null) {
    setOpen(null)
    onSelect(template)
  }

  function browse() {
    // The dialog gives the focus back to whatever has it now, and this row will be gone.
    trigger.current?.focus()
    setOpen('browser')
  }

  return (
    <>
      <Popover open={open === 'list'} onOpenChange={(isOpen) => setOpen((now) => (isOpen ? 'list' : closed(now)))}>
        <PopoverTrigger asChild>
          <Button
            ref={trigger}
            variant="ghost"
            size="sm"
            disabled={disabled}
            aria-label={selected ? t('mtgTemplateChosen', { name: selected.name }) : undefined}
            // A name may be long. The button's own word stays whole, in every language.
            className={cn('max-w-56', selected && 'min-w-0 shrink')}
          >
            <Layers className="size-3.5" />
            <bdi className="truncate">{selected?.name ?? placeholder ?? t('mtgTemplate')}</bdi>
            <ChevronDown className="size-3.5" />
          </Button>
        </PopoverTrigger>
        <PopoverContent align="end" aria-label={t('mtgTemplates')} className="flex flex-col p-1.5">
          <TemplateRow aria-current={!selected} className="pe-9" onClick={() => select(null)}>
            <Ban className="mx-1.25 size-3.75 text-tx2" />
            {t('mtgTemplateNone')}
            {!selected && <Check className="ms-auto text-tx2" />}
          </TemplateRow>
          <div className="min-h-0 overflow-y-auto">
            <TemplateList isSelected={isSelected} onSelect={select} />
          </div>
          <hr className="mx-1.5 my-1.5 border-fill" />
          <TemplateRow onClick={browse}>
            <Settings2 className="mx-1.25 size-3.75 text-tx2" />
            {t('mtgTemplateBrowse')}
          </TemplateRow>
        </PopoverContent>
      </Popover>
      {open === 'browser' && (
        <TemplateBrowserModal isShownFirst={isSelected} onSelect={select} onClose={() => setOpen(null)} />
      )}
    </>
  )
}

/** The list also reports its end when the dialog takes the focus from it. */
function closed(open: 'list' | 'browser' | null) {
  return open === 'list' ? null : open
}
