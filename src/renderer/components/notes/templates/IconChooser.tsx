import { Button } from '@renderer/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { useT } from '@renderer/lib/i18n'
import type { TemplateFields } from '@shared/cloud/templates'
import { ChevronDown } from 'lucide-react'
import { CURATED_ICON_MAP, getTemplateIcon } from './icons'
import { templateWords } from './words'

export function IconChooser({ template, onChoose }: { template: TemplateFields; onChoose: (key: string) => void }) {
  const { t } = useT(templateWords)
  const Current = getTemplateIcon(template.name, template.category, template.emoji)
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="outline" aria-label={t('mtgTemplateIcon')} className="px-3">
          <Current />
          <ChevronDown className="size-3.5 text-tx2" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="grid grid-cols-11">
        {Object.entries(CURATED_ICON_MAP).map(([key, Icon]) => (
          <DropdownMenuItem key={key} aria-label={key} textValue={key} onSelect={() => onChoose(key)}>
            <Icon />
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
