import { HotspotBeacon } from '@renderer/components/help/HotspotBeacon'
import { helpWords } from '@renderer/components/help/words'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { IconButton, type IconButtonProps } from '@renderer/components/ui/IconButton'
import { useMenuItems } from '@renderer/components/ui/menu-items'
import { shortcutLabel } from '@renderer/lib/appearance/shortcut-labels'
import { type MessageKey, useT } from '@renderer/lib/i18n'
import type { ChainedCommands, Editor } from '@tiptap/core'
import { redoDepth, undoDepth } from '@tiptap/pm/history'
import {
  Bold,
  Camera,
  Crop,
  Ellipsis,
  Heading,
  ImagePlus,
  Italic,
  List,
  ListOrdered,
  type LucideIcon,
  Minus,
  Monitor,
  Redo2,
  Replace,
  Search,
  Sparkles,
  TextQuote,
  Undo2,
} from 'lucide-react'
import { Toolbar } from 'radix-ui'
import { type ReactNode, useRef } from 'react'
import type { ScreenshotActions } from '../../contract'
import { notesWords } from '../../words'
import type { SelectionEnhancer } from '../enhance-selection'
import { useEditorValue } from '../use-editor-value'

interface Format {
  name: string
  label: MessageKey<typeof notesWords>
  icon: LucideIcon
  key?: string
  toggle: (chain: ChainedCommands, isActive: boolean) => ChainedCommands
}

const FORMATS: Format[] = [
  { name: 'bold', label: 'notesBold', icon: Bold, key: 'B', toggle: (chain) => chain.toggleBold() },
  { name: 'italic', label: 'notesItalic', icon: Italic, key: 'I', toggle: (chain) => chain.toggleItalic() },
  {
    name: 'heading',
    label: 'notesHeading',
    icon: Heading,
    toggle: (chain, isActive) => (isActive ? chain.setParagraph() : chain.setHeading({ level: 2 })),
  },
  { name: 'bulletList', label: 'notesBulletList', icon: List, toggle: (chain) => chain.toggleBulletList() },
  { name: 'orderedList', label: 'notesNumberedList', icon: ListOrdered, toggle: (chain) => chain.toggleOrderedList() },
]

interface EditorToolbarProps extends ScreenshotActions, MoreMenuProps {
  enhancer: SelectionEnhancer
  onInsertImage: () => void
  status: ReactNode
}

export function EditorToolbar(props: EditorToolbarProps) {
  const { editor, enhancer, onInsertImage, onScreenshot, onCrop, onToggleScreenshotDisplay } = props
  const { t } = useT(notesWords)
  const hasSelection = useEditorValue(editor, ({ state }) => !state.selection.empty)
  const display = (props.screenshotDisplayIndex ?? 0) + 1
  const help = useT(helpWords)
  const screenshotButton = useRef<HTMLButtonElement>(null)
  return (
    <div className="flex shrink-0 flex-wrap items-center gap-x-2 p-2">
      <Toolbar.Root aria-label={t('notesToolbar')} className="flex flex-wrap items-center gap-0.5">
        {FORMATS.map((format) => (
          <FormatButton key={format.name} editor={editor} format={format} />
        ))}
        <ToolButton label={t('notesInsertImage')} className="ms-2" onClick={onInsertImage}>
          <ImagePlus />
        </ToolButton>
        {onScreenshot && (
          <ToolButton ref={screenshotButton} label={t('notesScreenshot')} onClick={() => onScreenshot()}>
            <Camera />
          </ToolButton>
        )}
        {onCrop && (
          <ToolButton label={t('notesCrop')} onClick={() => onCrop()}>
            <Crop />
          </ToolButton>
        )}
        {onToggleScreenshotDisplay && (
          <ToolButton
            label={t('notesDisplay', { number: display })}
            className="w-auto gap-1 px-1.5 text-note tabular-nums"
            onClick={() => onToggleScreenshotDisplay()}
          >
            <Monitor />
            {display}
          </ToolButton>
        )}
        {enhancer && (
          <ToolButton
            label={t('notesEnhanceSelection')}
            variant={hasSelection || enhancer.isEnhancing ? 'ai' : 'ghost'}
            disabled={!hasSelection}
            loading={enhancer.isEnhancing}
            onClick={enhancer.enhance}
          >
            <Sparkles />
          </ToolButton>
        )}
        <MoreMenu editor={editor} onFind={props.onFind} onFindReplace={props.onFindReplace} />
      </Toolbar.Root>
      {onScreenshot && (
        <HotspotBeacon
          hotspotKey="notes-screenshot"
          title={help.t('helpHotspotScreenshotTitle')}
          body={help.t('helpHotspotScreenshotBody')}
          anchorRef={screenshotButton}
        />
      )}
      {enhancer && (
        <HotspotBeacon
          trigger="first-selection"
          hotspotKey="notes-selection"
          title={help.t('helpHotspotSelectionTitle')}
          body={help.t('helpHotspotSelectionBody')}
          targetSelector=".ProseMirror"
        />
      )}
      <div className="ms-auto flex min-w-0 items-center gap-1">{props.status}</div>
    </div>
  )
}

function FormatButton({ editor, format }: { editor: Editor; format: Format }) {
  const { t } = useT(notesWords)
  const isActive = useEditorValue(editor, () => !editor.isDestroyed && editor.isActive(format.name))
  return (
    <ToolButton
      label={t(format.label)}
      shortcut={format.key && shortcutLabel(format.key)}
      aria-pressed={isActive}
      className="aria-pressed:bg-here aria-pressed:text-tx"
      onClick={() => format.toggle(editor.chain().focus(), isActive).run()}
    >
      <format.icon />
    </ToolButton>
  )
}

/** A click leaves the focus and the selection in the text. */
function ToolButton(props: IconButtonProps) {
  return (
    <Toolbar.Button asChild disabled={props.disabled || props.loading}>
      <IconButton size="sm" onMouseDown={(event) => event.preventDefault()} {...props} />
    </Toolbar.Button>
  )
}

interface MoreMenuProps {
  editor: Editor
  onFind: () => void
  onFindReplace: () => void
}

/** The toolbar's actions that are rarer, or that most people reach by key. */
function MoreMenu({ editor, onFind, onFindReplace }: MoreMenuProps) {
  const { t } = useT(notesWords)
  const { drawItems, onCloseAutoFocus } = useMenuItems()
  const canUndo = useEditorValue(editor, ({ state }) => undoDepth(state) > 0)
  const canRedo = useEditorValue(editor, ({ state }) => redoDepth(state) > 0)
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
