import { ContextMenu } from '@renderer/components/ui/ContextMenu'
import type { ContextMenuItem } from '@renderer/components/ui/menu-items'
import { shortcutLabel } from '@renderer/lib/appearance/shortcut-labels'
import { useT } from '@renderer/lib/i18n'
import { ClipboardList, ClipboardPaste, Copy, Scissors, Sparkles } from 'lucide-react'
import { useEffect, useState } from 'react'
import { notesWords } from '../../words'
import { paste, pasteAsMarkdown } from '../clipboard'
import type { SelectionEnhancer } from '../enhance-selection'
import type { NotesEditor } from '../notes-editor'

/** Opens on a right-click in the text, and on the menu key. */
export function EditorMenu({ notes, enhancer }: { notes: NotesEditor; enhancer: SelectionEnhancer }) {
  const { t } = useT(notesWords)
  const [place, setPlace] = useState<{ x: number; y: number } | null>(null)

  useEffect(() => {
    if (notes.isDestroyed) return
    const { dom } = notes.tiptap.view
    function open(event: MouseEvent) {
      event.preventDefault()
      setPlace({ x: event.clientX, y: event.clientY })
    }
    dom.addEventListener('contextmenu', open)
    return () => dom.removeEventListener('contextmenu', open)
  }, [notes])

  if (!place) return null
  const disabled = notes.tiptap.state.selection.empty
  // Only `execCommand` copies the way the keys do, with the formatting and the pictures.
  const items: ContextMenuItem[] = [
    {
      label: t('notesCut'),
      icon: Scissors,
      shortcut: shortcutLabel('X'),
      disabled,
      onClick: () => document.execCommand('cut'),
    },
    {
      label: t('notesCopy'),
      icon: Copy,
      shortcut: shortcutLabel('C'),
      disabled,
      onClick: () => document.execCommand('copy'),
    },
    {
      label: t('notesPaste'),
      icon: ClipboardPaste,
      shortcut: shortcutLabel('V'),
      onClick: () => paste(notes.tiptap.view),
    },
    { label: t('notesPasteMarkdown'), icon: ClipboardList, onClick: () => pasteAsMarkdown(notes) },
  ]
  if (enhancer) {
    const label = t('notesEnhanceSelection')
    items.push({ label, icon: Sparkles, disabled: disabled || enhancer.isEnhancing, onClick: enhancer.enhance })
  }

  function close() {
    setPlace(null)
    notes.focus()
  }
  return <ContextMenu {...place} label={t('notesOwn')} items={items} onClose={close} />
}
