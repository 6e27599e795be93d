import { shortcutKey } from '@shared/key-chords'

type Keys = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

const EDITING_LETTERS = new Set('acvxyz')
const CARET_KEYS = /^(Arrow(Left|Right|Up|Down)|Home|End|Backspace|Delete|Insert|Enter)$/
const MODIFIERS = /^(Control|Meta|Alt|Shift)$/

/** Whether the browser might take these keys for a command of its own. What edits text is left to it. */
export function isBrowserKey(keys: Keys, isMac: boolean): boolean {
  const { key, ctrlKey, metaKey, altKey, shiftKey } = keys
  if (MODIFIERS.test(key)) return false
  if (/^F\d+$/.test(key)) return !(key === 'F4' && altKey) && !(key === 'F10' && shiftKey)
  if (key.startsWith('Browser') || (key === 'Escape' && shiftKey)) return true
  // Control with Alt is how some keyboards type further characters.
  if (!isMac && ctrlKey && altKey) return false
  if (isMac ? metaKey : ctrlKey) return !isEditing(keys)
  return !isMac && altKey && /^(ArrowLeft|ArrowRight|Home|[a-z])$/i.test(key)
}

function isEditing(keys: Keys): boolean {
  const { key, shiftKey } = keys
  if (CARET_KEYS.test(key)) return !(key === 'Delete' && shiftKey)
  const letter = shortcutKey(keys).toLowerCase()
  return shiftKey ? letter === 'z' || letter === 'v' : EDITING_LETTERS.has(letter)
}
