import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { Input } from '@renderer/components/ui/Input'
import { useT } from '@renderer/lib/i18n'
import { isComposing } from '@renderer/lib/keys'
import { changeLineSpeaker } from '@renderer/lib/reader/change-line-speaker'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { layOutTranscript } from '@renderer/lib/reader/transcript-lines'
import { getSpeakerDisplayName, namesTypedForLines } from '@renderer/lib/transcript/speaker-labels'
import type { SegmentSpeakerChange } from '@shared/speakers/speaker-change'
import { Pencil, Undo2 } from 'lucide-react'
import { type KeyboardEvent, useRef, useState } from 'react'
import { useKnownNames } from './known-names'
import {
  groupSpeakerChoices,
  paragraphScopes,
  requestForScope,
  type SpeakerChoice,
  type SpeakerScope,
  segmentRangeForSpan,
} from './paragraph-speaker'
import { whoSpoke } from './who-spoke'
import { speakerColumnWords } from './words'

interface ParagraphSpeakerMenuProps {
  recording: OpenRecording
  index: number
  /** As the paragraph shows it. */
  name: string
  onRename?: () => void
  onClose(): void
  onReturnFocus(): void
}

/** Keys of the choices picked since the page was loaded, the latest first. */
let recentKeys: string[] = []

/** Who said this paragraph: another speaker, somebody else, or the one that was heard. */
export function ParagraphSpeakerMenu(props: ParagraphSpeakerMenuProps) {
  const { recording, index, name, onRename, onClose, onReturnFocus } = props
  const { t } = useT(speakerColumnWords)
  const [filter, setFilter] = useState('')
  const [scope, setScope] = useState<SpeakerScope>('paragraph')
  const isRenaming = useRef(false)
  const { detail } = recording
  const { paragraphs } = layOutTranscript(detail)
  const rangeOf = (at: number) => {
    const paragraph = paragraphs[at]
    return paragraph ? segmentRangeForSpan(detail.segments, paragraph.start, paragraph.end) : null
  }
  const own = rangeOf(index)
  const shown = paragraphs.map(({ speaker }) => getSpeakerDisplayName(speaker, detail.speakers))
  const scopes = paragraphScopes(shown, rangeOf, index)
  const heard =
    own && detail.segments.slice(own.from, own.through + 1).find((line) => line.originalSpeaker !== undefined)

  const choices = useSpeakerChoices(recording)
  const current = choices.find((choice) => choice.name === name)?.key ?? null
  const groups = groupSpeakerChoices(choices, current, filter)
  const typed = filter.trim()
  const isNew = typed !== '' && !choices.some((choice) => choice.name.toLowerCase() === typed.toLowerCase())

  function change(change: SegmentSpeakerChange) {
    if (own) void changeLineSpeaker(recording, requestForScope(own, scopes, scope, change))
  }
  function pick({ key, change: picked }: SpeakerChoice) {
    recentKeys = [key, ...recentKeys.filter((each) => each !== key)].slice(0, 3)
    change(picked)
  }
  const drawGroup = (title: string, group: SpeakerChoice[]) =>
    group.length > 0 && (
      <>
        <DropdownMenuLabel>{title}</DropdownMenuLabel>
        {group.map((choice) => (
          <DropdownMenuItem key={choice.key} disabled={choice.key === current} onSelect={() => pick(choice)}>
            <bdi className="truncate">{choice.name}</bdi>
          </DropdownMenuItem>
        ))}
      </>
    )

  return (
    <DropdownMenu open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DropdownMenuTrigger asChild>
        <span aria-hidden className="pointer-events-none absolute inset-0" />
      </DropdownMenuTrigger>
      <DropdownMenuContent
        align="start"
        aria-label={t('readerChangeSpeaker')}
        aria-labelledby={undefined}
        className="max-h-(--radix-dropdown-menu-content-available-height) w-72 overflow-y-auto"
        onCloseAutoFocus={(event) => {
          event.preventDefault()
          if (isRenaming.current) onRename?.()
          else onReturnFocus()
        }}
      >
        {onRename && (
          <DropdownMenuItem
            onSelect={() => {
              isRenaming.current = true
            }}
          >
            <Pencil />
            <span className="truncate">{t('readerRenameSpeaker', { name })}</span>
          </DropdownMenuItem>
        )}
        {heard && (
          <DropdownMenuItem onSelect={() => change({ kind: 'revert' })}>
            <Undo2 className="rtl:-scale-x-100" />
            <span className="truncate">
              {t('readerBackToSpeaker', { name: getSpeakerDisplayName(heard.originalSpeaker, detail.speakers) })}
            </span>
          </DropdownMenuItem>
        )}
        {own && (
          <>
            {(onRename || heard) && <DropdownMenuSeparator />}
            <Input
              autoFocus
              value={filter}
              aria-label={t('readerFindSpeaker')}
              placeholder={t('readerFindSpeaker')}
              className="mb-1"
              onChange={({ target }) => setFilter(target.value)}
              onKeyDown={onFilterKeyDown}
            />
            {/* How much to change stays in sight below many speakers. */}
            <div className="max-h-60 overflow-y-auto">
              {drawGroup(t('readerRecentSpeakers'), groups.recent)}
              {drawGroup(t('readerSpeakers'), groups.speakers)}
              {drawGroup(t('readerPeople'), groups.people)}
            </div>
            {isNew && (
              <DropdownMenuItem onSelect={() => change({ kind: 'name', name: typed })}>
                <span className="truncate">{t('readerSomebodyElse', { name: typed })}</span>
              </DropdownMenuItem>
            )}
            {(scopes.run || scopes.later) && (
              <>
                <DropdownMenuSeparator />
                <DropdownMenuRadioGroup value={scope} onValueChange={(value) => setScope(value as SpeakerScope)}>
                  <ScopeItem value="paragraph" label={t('readerThisParagraph')} />
                  {scopes.run && <ScopeItem value="run" label={t('readerThisRun', { name })} />}
                  {scopes.later && <ScopeItem value="later" label={t('readerAllLater', { name })} />}
                </DropdownMenuRadioGroup>
              </>
            )}
          </>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/** Choosing how much to change leaves the menu open for the choice of the speaker. */
function ScopeItem({ value, label }: { value: SpeakerScope; label: string }) {
  return (
    <DropdownMenuRadioItem value={value} onSelect={(event) => event.preventDefault()}>
      {label}
    </DropdownMenuRadioItem>
  )
}

function useSpeakerChoices(recording: OpenRecording): SpeakerChoice[] {
  const rows = whoSpoke(recording.detail)
  const { invited } = useKnownNames(recording, rows)
  const typed = namesTypedForLines(recording.detail.segments)
  const choices: SpeakerChoice[] = [
    ...rows.map(({ label, title }) => ({
      key: `${recording.id} ${label}`,
      name: title,
      group: 'speakers' as const,
      // A name that was typed for lines is no voice, and stays a name.
      change: typed.has(label)
        ? { kind: 'name' as const, name: title }
        : { kind: 'speaker' as const, label, name: title },
    })),
    ...invited.map(({ name }) => ({
      key: name,
      name,
      group: 'people' as const,
      change: { kind: 'name' as const, name },
    })),
  ]
  return choices.map((choice) => {
    const rank = recentKeys.indexOf(choice.key)
    return rank < 0 ? choice : { ...choice, recentRank: rank }
  })
}

/** The menu would take letters and arrows for its own. Enter takes the first answer to what was typed. */
function onFilterKeyDown(event: KeyboardEvent<HTMLInputElement>) {
  if (event.key === 'Escape' || event.key === 'Tab') return
  event.stopPropagation()
  if (isComposing(event.nativeEvent)) return
  const takesAnswer = event.key === 'Enter' && event.currentTarget.value.trim() !== ''
  if (!takesAnswer && event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
  event.preventDefault()
  const side = event.key === 'ArrowUp' ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING
  const items = event.currentTarget.closest('[role=menu]')?.querySelectorAll<HTMLElement>('[role^=menuitem]') ?? []
  const onThatSide = [...items].filter(
    (item) => event.currentTarget.compareDocumentPosition(item) & side && !item.hasAttribute('data-disabled'),
  )
  if (takesAnswer) onThatSide.find((item) => item.role === 'menuitem')?.click()
  else onThatSide.at(event.key === 'ArrowDown' ? 0 : -1)?.focus()
}
