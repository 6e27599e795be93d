import { IconButton, type IconButtonProps } from '@renderer/components/ui/IconButton'
import { shortcutLabel } from '@renderer/lib/appearance/shortcut-labels'
import { type MessageKey, useT } from '@renderer/lib/i18n'
import type { ChainedCommands, Editor } from '@tiptap/core'
import {
  Bold,
  Camera,
  Crop,
  Heading,
  ImagePlus,
  Italic,
  List,
  ListOrdered,
  type LucideIcon,
  Monitor,
  Sparkles,
} from 'lucide-react'
import { Toolbar } from 'radix-ui'
import type { ReactNode } from 'react'
import type { ScreenshotActions } from '../../contract'
import { notesWords } from '../../words'
import type { SelectionEnhancer } from '../enhance-selection'
import { useEditorValue } from '../use-editor-value'
import { MoreMenu, type MoreMenuProps } from './MoreMenu'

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
  toolbarEnd?: ReactNode
}

export function EditorToolbar(props: EditorToolbarProps) {
  const { editor, enhancer, onInsertImage, onScreenshot, onCrop, onToggleScreenshotDisplay, toolbarEnd } = props
  const { t } = useT(notesWords)
  const hasSelection = useEditorValue(editor, ({ state }) => !state.selection.empty)
  const display = (props.screenshotDisplayIndex ?? 0) + 1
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
          <ToolButton label={t('notesScreenshot')} data-help-anchor="notes-screenshot" onClick={() => onScreenshot()}>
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
      <div className="ms-auto flex min-w-0 items-center gap-1">{toolbarEnd}</div>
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
