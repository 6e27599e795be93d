/*
 * Draws the toolbar's overflow menu in two groups: block formatting first, then history and
 * search. The formatting and history entries run TipTap command chains on the editor, while the
 * two search entries just call back to the parent. The depths of the undo history decide whether
 * Undo and Redo can be chosen.
 */
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useMenuItems } from '@renderer/components/ui/menu-items'
import { shortcutLabel } from '@renderer/lib/appearance/shortcut-labels'
import { useT } from '@renderer/lib/i18n'
import type { Editor } from '@tiptap/core'
import { redoDepth, undoDepth } from '@tiptap/pm/history'
import { Ellipsis, Minus, Redo2, Replace, Search, TextQuote, Undo2 } from 'lucide-react'
import { Toolbar } from 'radix-ui'
import { notesWords } from '../../words'
import { useEditorValue } from '../use-editor-value'

export interface MoreMenuProps {
  editor: Editor
  onFind: () => void
  onFindReplace: () => void
}

/** The toolbar's actions that are rarer, or that most people reach by key. */
export function MoreMenu({ editor, onFind, onFindReplace }: MoreMenuProps) {
  const { t } = useT(notesWords)
  const { drawItems, onCloseAutoFocus } = useMenuItems()
  // `undoDepth` counts the steps that can be taken back, so the entry is disabled at 0.
  const canUndo = useEditorValue(editor, ({ state }) => undoDepth(state) > 0)
  // An ordinary edit after an Undo empties the redo history, which disables the entry again.
  const canRedo = useEditorValue(editor, ({ state }) => redoDepth(state) > 0)
  // A function, because a chain works on the transaction that it was created with, so each click
  // needs a new one. The commands collect there until `run()`, and `focus()` brings the cursor
  // back from the menu.
  const edit = () => editor.chain().focus()
  return (
    <DropdownMenu>
      <Toolbar.Button asChild>
        <DropdownMenuTrigger asChild>
          <IconButton size="sm" label={t('notesMore')}>
            <Ellipsis />
          </IconButton>
        </DropdownMenuTrigger>
      </Toolbar.Button>
      <DropdownMenuContent align="start" onCloseAutoFocus={onCloseAutoFocus}>
        {drawItems([
          { label: t('notesQuote'), icon: TextQuote, onClick: () => edit().toggleBlockquote().run() },
          { label: t('notesRule'), icon: Minus, onClick: () => edit().setHorizontalRule().run() },
        ])}
        <DropdownMenuSeparator />
        {drawItems([
          {
            label: t('notesUndo'),
            icon: Undo2,
            shortcut: shortcutLabel('Z'),
            disabled: !canUndo,
            onClick: () => edit().undo().run(),
          },
          {
            label: t('notesRedo'),
            icon: Redo2,
            shortcut: shortcutLabel('Y'),
            disabled: !canRedo,
            onClick: () => edit().redo().run(),
          },
          { label: t('notesFind'), icon: Search, shortcut: shortcutLabel('F'), onClick: onFind },
          { label: t('notesFindReplace'), icon: Replace, shortcut: shortcutLabel('H'), onClick: onFindReplace },
        ])}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
