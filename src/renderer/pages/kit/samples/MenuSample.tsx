import { Button } from '@renderer/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { useT } from '@renderer/lib/i18n'
import { ChevronDown, CloudUpload, Layers, Pencil, Trash } from 'lucide-react'
import { useState } from 'react'
import { kitPageWords } from '../words'

export function MenuSample() {
  const { t } = useT(kitPageWords)
  const [showsSpeakers, setShowsSpeakers] = useState(true)
  const [place, setPlace] = useState('computer')
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="outline">
          {t('menu')}
          <ChevronDown className="-me-1 size-3.5 text-tx2" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" className="min-w-61">
        <DropdownMenuItem>
          <Pencil />
          {t('rename')}
          <DropdownMenuShortcut>F2</DropdownMenuShortcut>
        </DropdownMenuItem>
        <DropdownMenuCheckboxItem checked={showsSpeakers} onCheckedChange={setShowsSpeakers}>
          {t('showSpeakers')}
        </DropdownMenuCheckboxItem>
        <DropdownMenuSub>
          <DropdownMenuSubTrigger>
            <Layers />
            {t('move')}
          </DropdownMenuSubTrigger>
          <DropdownMenuSubContent>
            <DropdownMenuLabel>{t('kept')}</DropdownMenuLabel>
            <DropdownMenuRadioGroup value={place} onValueChange={setPlace}>
              <DropdownMenuRadioItem value="computer">{t('thisComputer')}</DropdownMenuRadioItem>
              <DropdownMenuRadioItem value="cloud">{t('cloud')}</DropdownMenuRadioItem>
            </DropdownMenuRadioGroup>
          </DropdownMenuSubContent>
        </DropdownMenuSub>
        <DropdownMenuItem disabled>
          <CloudUpload />
          {t('share')}
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem variant="destructive">
          <Trash />
          {t('discard')}
          <DropdownMenuShortcut>Del</DropdownMenuShortcut>
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
