/** What somebody has typed and neither saved nor dropped. It outlives its dialog, whatever led away from that. */

import { useState } from 'react'
import { create } from 'zustand'
import { onSignOutCleanup } from './user-keys'

interface Draft {
  value: object
  /** The stored text that it began from. Once that has changed elsewhere, the draft would undo the change. */
  origin: string
}

type Changes<Fields> = Partial<Fields> | ((latest: Fields) => Partial<Fields>)

const useDrafts = create<Record<string, Draft | undefined>>(() => ({}))
onSignOutCleanup(() => useDrafts.setState({}, true))

/** `key` names the dialog and what it edits. The draft begins as what is `stored`. */
export function useDraft<Fields extends object>(key: string, stored: Fields) {
  // What arrives from elsewhere while somebody writes takes nothing away.
  const [first] = useState(stored)
  const draft = useDrafts((drafts) => readDraft(drafts[key], first))
  return {
    draft,
    change: (changes: Changes<Fields>) => changeDraft(key, first, changes),
    /** Once it is saved, or not wanted. What has been typed since stays. */
    drop: () => dropDraft(key, draft),
  }
}

export function changeDraft<Fields extends object>(key: string, stored: Fields, changes: Changes<Fields>): void {
  useDrafts.setState(({ [key]: draft }) => {
    const latest = readDraft(draft, stored)
    const changed = typeof changes === 'function' ? changes(latest) : changes
    return { [key]: { value: { ...latest, ...changed }, origin: JSON.stringify(stored) } }
  })
}

export function dropDraft(key: string, value: object): void {
  useDrafts.setState((drafts) => (drafts[key]?.value === value ? { [key]: undefined } : drafts))
}

function readDraft<Fields extends object>(draft: Draft | undefined, stored: Fields): Fields {
  return draft?.origin === JSON.stringify(stored) ? (draft.value as Fields) : stored
}
