import type { Platform } from '@shared/launch-values'
import type { KeyChord } from '../../api'

const MODIFIERS = ['control', 'meta', 'alt', 'shift'] as const

/** Reads keys as menus write them, such as `CommandOrControl+Shift+R`. */
export function parseAccelerator(accelerator: string, platform: Platform): KeyChord {
  const modifiers = accelerator.split('+')
  const key = modifiers.pop() ?? ''
  const either = modifiers.includes('CommandOrControl')
  return {
    key,
    control: modifiers.includes('Control') || (either && platform !== 'darwin'),
    meta: modifiers.includes('Command') || (either && platform === 'darwin'),
    alt: modifiers.includes('Alt'),
    shift: modifiers.includes('Shift'),
  }
}

/** The modifiers of a chord as one number, by the flags that a system has for them. */
export function modifierFlags(chord: KeyChord, flags: Record<(typeof MODIFIERS)[number], number>): number {
  return MODIFIERS.reduce((all, name) => (chord[name] ? all | flags[name] : all), 0)
}
