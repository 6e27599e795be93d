import { IconButton } from '@renderer/components/ui/IconButton'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useT } from '@renderer/lib/i18n'
import { isEnter, isEscape } from '@renderer/lib/keys'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { Pencil } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { useRename } from './use-rename'
import { readerFrameWords } from './words'

const MAX_NAME_LENGTH = 300

/** The recording's name, which can be changed where it stands. */
export function RecordingTitle({ recording, children }: { recording: OpenRecording; children?: ReactNode }) {
  const { t } = useT(readerFrameWords)
  const rename = useRename(recording)
  const [isEditing, setEditing] = useState(false)
  const heading = useRef<HTMLHeadingElement>(null)

  function finish(name: string | null) {
    setEditing(false)
    requestAnimationFrame(() => takeLostFocus(heading.current))
    if (name?.trim() && name.trim() !== recording.title) void rename(name.trim())
  }

  if (isEditing) return <TitleField title={recording.title} onDone={finish} />
  return (
    <div className="group/title flex items-center gap-1">
      {/* The padding keeps the clamp from cutting off Arabic letters, which reach below the line. */}
      <h1
        ref={heading}
        tabIndex={-1}
        title={recording.title}
        className="wrap-anywhere -mb-1 line-clamp-2 min-w-0 pb-1 font-strong text-title outline-none"
      >
        <bdi>{recording.title}</bdi>
      </h1>
      {children}
      {recording.savesTo && (
        <IconButton
          size="sm"
          label={t('readerRename')}
          onClick={() => setEditing(true)}
          className="opacity-0 focus-visible:opacity-100 group-hover/title:opacity-100"
        >
          <Pencil />
        </IconButton>
      )}
    </div>
  )
}

function TitleField({ title, onDone }: { title: string; onDone(name: string | null): void }) {
  const { t } = useT(readerFrameWords)
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: the person asked to write here
      autoFocus
      type="text"
      dir="auto"
      defaultValue={title}
      maxLength={MAX_NAME_LENGTH}
      aria-label={t('readerName')}
      onFocus={(event) => event.target.select()}
      onBlur={(event) => onDone(event.target.value)}
      onKeyDown={(event) => {
        if (isEnter(event.nativeEvent)) event.currentTarget.blur()
        if (!isEscape(event.nativeEvent)) return
        event.preventDefault()
        event.currentTarget.value = title
        event.currentTarget.blur()
      }}
      className="-mx-2 field-sizing-content min-w-60 max-w-full rounded-control bg-fill px-2 font-strong text-title outline-none inset-ring-[1.5px] inset-ring-acctx"
    />
  )
}
