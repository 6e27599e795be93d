/** The two editors for their hosts. Their code is large, so it is loaded when the first one is shown. */
import { lazy, Suspense } from 'react'
import type { EnhancedNotesEditorProps, MeetingNotesEditorProps } from './contract'

export const loadEditors = () => import('./editor/notes-editors')
const Live = lazy(async () => ({ default: (await loadEditors()).MeetingNotesEditor }))
const Enhanced = lazy(async () => ({ default: (await loadEditors()).EnhancedNotesEditor }))

export function MeetingNotesEditor(props: MeetingNotesEditorProps) {
  return (
    <Suspense fallback={<div className={props.className} />}>
      <Live key={props.meetingSessionId} {...props} />
    </Suspense>
  )
}

export function EnhancedNotesEditor(props: EnhancedNotesEditorProps) {
  return (
    <Suspense fallback={<div className={props.className} />}>
      <Enhanced {...props} />
    </Suspense>
  )
}
