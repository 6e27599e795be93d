/*
 * Turns strings, nested arrays and condition objects into one class string in which conflicts are
 * settled. `namesOf` flattens the input in order, and the configured merger then drops earlier
 * classes that a later one overrides. Order therefore decides, which is why components pass the
 * caller's `className` last.
 */
import { extendTailwindMerge } from 'tailwind-merge'

/**
 * The falsy values allow `condition && 'name'` as an argument.
 */
type ClassValue = string | false | 0 | null | undefined | ClassValue[] | Record<string, unknown>

// Without our names, `text-read` would be taken for a colour and dropped beside `text-tx2`.
const merge = extendTailwindMerge({
  extend: {
    theme: {
      text: ['note', 'small', 'ui', 'read', 'head', 'lead', 'title', 'clock'],
      'font-weight': ['text', 'label', 'strong'],
      radius: ['mark', 'chip', 'control', 'row', 'menu', 'card', 'window', 'round'],
      shadow: ['pop', 'knob', 'tier1', 'tier2', 'tier3', 'elev1', 'elev2', 'elev3'],
      spacing: ['gutter', 'titlebar', 'sidebar'],
      ease: ['soft', 'leave', 'both'],
      animate: [
        'pop-in',
        'pop-out',
        'panel-in',
        'fade-in',
        'fade-out',
        'placeholder',
        'breathe',
        'talk',
        'travel',
        'celebration',
      ],
    },
    classGroups: {
      z: [{ z: ['sticky', 'dock', 'sheet', 'dialog', 'menu', 'toast', 'tooltip', 'drop'] }],
      duration: [{ duration: ['hover', 'pop', 'move'] }],
      'bg-color': [{ surface: ['1', '2', '3', 'glass'] }],
    },
  },
})

/** Joins class names; of two that set the same thing, the later one wins. */
export function cn(...values: ClassValue[]): string {
  return merge(values.flatMap(namesOf))
}

/**
 * `['p-2', { 'p-3': true, 'p-4': false }]` becomes `['p-2', 'p-3']`, of which the merger keeps
 * `p-3`. A string may hold several names, as the merger splits them.
 */
function namesOf(value: ClassValue): string[] {
  if (!value) return []
  if (typeof value === 'string') return [value]
  if (Array.isArray(value)) return value.flatMap(namesOf)
  // A key counts when its value is truthy, not just when it is `true`.
  return Object.keys(value).filter((name) => value[name])
}
