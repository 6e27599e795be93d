/** When a key press belongs to the text being written, and not to a shortcut. */

const INPUTS_WITHOUT_TEXT = new Set(['button', 'checkbox', 'color', 'file', 'radio', 'range', 'reset', 'submit'])

/** The code that keys carry while an input method works on them, also the Enter that ends a word. */
const INPUT_METHOD_KEY_CODE = 229

export function isComposing(event: Pick<KeyboardEvent, 'isComposing' | 'keyCode'>): boolean {
  return event.isComposing || event.keyCode === INPUT_METHOD_KEY_CODE
}

function isTextField(target: EventTarget | null): boolean {
  if (target instanceof HTMLInputElement) return !INPUTS_WITHOUT_TEXT.has(target.type)
  return target instanceof HTMLTextAreaElement || (target instanceof HTMLElement && target.isContentEditable)
}

/** No shortcut acts while this is true. */
export function isTyping(event: KeyboardEvent): boolean {
  return isComposing(event) || isTextField(event.target)
}

/** An Enter that sends, unlike the one that picks a word of an input method. */
export function isEnter(event: KeyboardEvent): boolean {
  return event.key === 'Enter' && !isComposing(event)
}

/** An Escape that closes or takes back, unlike the one that only closes the list of an input method. */
export function isEscape(event: KeyboardEvent): boolean {
  return event.key === 'Escape' && !isComposing(event)
}
