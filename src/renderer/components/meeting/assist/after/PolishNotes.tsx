import type { NotesEditorHandle } from '@renderer/components/notes/contract'
import { Button } from '@renderer/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { useT } from '@renderer/lib/i18n'
import { POLISH_STYLES, type PolishRequest } from '@shared/live-ai/polish'
import { ChevronDown, WandSparkles } from 'lucide-react'
import { useState } from 'react'
import { assistWords } from '../words'
import { PolishDialog } from './PolishDialog'

const STYLE_LABELS = {
  tighter: 'meetingPolishTighter',
  clearer: 'meetingPolishClearer',
  formal: 'meetingPolishFormal',
  friendly: 'meetingPolishFriendly',
  'my-voice': 'meetingPolishMyVoice',
} as const

interface PolishNotesProps {
  editor: NotesEditorHandle | null
  onReplace(markdown: string): void
  /** What the person typed in the meeting. Without it their own voice is not offered. */
  voiceSample?: string
}

/** Offers a rewrite of the editor's notes. It replaces them only when the person has read it. */
export function PolishNotes({ editor, onReplace, voiceSample = '' }: PolishNotesProps) {
  const { t } = useT(assistWords)
  const [request, setRequest] = useState<PolishRequest | null>(null)
  if (!editor) return null
  const styles = POLISH_STYLES.filter((style) => style !== 'my-voice' || voiceSample.trim())

  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button variant="ghost" size="sm">
            <WandSparkles className="size-3.5 text-ai" />
            {t('meetingPolish')}
            <ChevronDown className="size-3.5" />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          {styles.map((style) => (
            <DropdownMenuItem
              key={style}
              onSelect={() => setRequest({ notes: editor.getMarkdown(), style, voiceSample })}
            >
              {t(STYLE_LABELS[style])}
            </DropdownMenuItem>
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
      {request && <PolishDialog request={request} onReplace={onReplace} onClose={() => setRequest(null)} />}
    </>
  )
}
