import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import type { MoreMenuItem, MoreMenuPart } from '@renderer/lib/reader/page'
import { Ellipsis } from 'lucide-react'
import { Fragment, useRef } from 'react'
import { readerFrameWords } from './words'

/** What can be done with the recording as a whole. */
export function MoreMenu({ parts }: { parts: MoreMenuPart[] }) {
  const { t } = useT(readerFrameWords)
  const chosen = useRef<MoreMenuItem>(null)
  const items = inSections(parts.flatMap((part) => part.items))

  // Most entries open a dialog, which takes the focus. So they run when the menu has given it back.
  function runChosen() {
    const item = chosen.current
    chosen.current = null
    if (item) setTimeout(item.onSelect)
  }

  return (
    <>
      {items.length > 0 && (
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <IconButton label={t('readerMore')}>
              <Ellipsis />
            </IconButton>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end" className="min-w-56" onCloseAutoFocus={runChosen}>
            {items.map((item, index) => (
              <Fragment key={item.id}>
                {index > 0 && (item.isDestructive || (items[index - 1]?.section && !item.section)) && (
                  <DropdownMenuSeparator />
                )}
                {item.section && item.section !== items[index - 1]?.section && (
                  <DropdownMenuLabel>{item.section}</DropdownMenuLabel>
                )}
                <DropdownMenuItem
                  data-menu-item={item.id}
                  disabled={item.disabled}
                  variant={item.isDestructive ? 'destructive' : 'default'}
                  onSelect={() => {
                    chosen.current = item
                  }}
                >
                  <item.icon />
                  {item.label}
                </DropdownMenuItem>
              </Fragment>
            ))}
          </DropdownMenuContent>
        </DropdownMenu>
      )}
      {parts.map((part, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: every part keeps its place
        <Fragment key={index}>{part.dialogs}</Fragment>
      ))}
    </>
  )
}

/** Single entries first, then the sections, each in one piece, and what deletes at the end. */
function inSections(items: MoreMenuItem[]): MoreMenuItem[] {
  const placeOf = ({ section, isDestructive }: MoreMenuItem) => {
    if (isDestructive) return items.length
    return section ? items.findIndex((other) => other.section === section) : -1
  }
  return items.toSorted((a, b) => placeOf(a) - placeOf(b))
}
