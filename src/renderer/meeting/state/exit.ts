export type ExitChoice = 'enhance' | 'save' | 'discard'

type KeyPress = Pick<KeyboardEvent, 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey' | 'key' | 'code'>

/** Letters go by their place on the keyboard: on a Mac, Option+S types "ß". */
export function meetingExitChoice({ ctrlKey, metaKey, shiftKey, altKey, key, code }: KeyPress): ExitChoice | null {
  if (!ctrlKey && !metaKey) return null
  if (altKey && code === 'KeyS') return 'save'
  if (shiftKey && code === 'KeyD') return 'discard'
  return shiftKey && key === 'Enter' ? 'enhance' : null
}
