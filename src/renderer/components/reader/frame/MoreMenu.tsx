import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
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
  const filled = parts.filter(({ items }) => items.length > 0)

  // Most entries open a dialog, which takes the focus. So they run when the menu has given it back.
  function runChosen() {
    const item = chosen.current
    chosen.current = null
    if (item) setTimeout(item.onSelect)
  }

  const entry = (item: MoreMenuItem) => (
    <Fragment key={item.id}>
      {item.isDestructive && item !== filled[0]?.items[0] && <DropdownMenuSeparator />}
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
  )

  return (
    <>
      {filled.length > 0 && (
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <IconButton label={t('readerMore')}>
              <Ellipsis />
            </IconButton>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end" className="min-w-56" onCloseAutoFocus={runChosen}>
            {filled.map(({ submenu, items }) =>
              submenu ? (
                <DropdownMenuSub key={submenu.id}>
                  <DropdownMenuSubTrigger data-menu-item={submenu.id}>
                    <submenu.icon />
                    {submenu.label}
                  </DropdownMenuSubTrigger>
                  <DropdownMenuSubContent>{items.map(entry)}</DropdownMenuSubContent>
                </DropdownMenuSub>
              ) : (
                items.map(entry)
              ),
            )}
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
