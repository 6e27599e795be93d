/*
 * Checks for every light and dark look that its colours can be told apart. The style sheet is read
 * once and split into rules; for each look these become a lookup from token to colour, which all
 * tests of that look share. Contrast is measured for inks on surfaces, with translucent layers
 * first laid over what is behind them, and difference for collections against signals.
 */
import { readFileSync } from 'node:fs'
import { DARK_LOOKS, LIGHT_LOOKS } from '@shared/cloud/preferences'
import { describe, expect, test } from 'vitest'
import { type Colour, contrast, difference, over, parseColour } from './support/colours'

const STYLE_SHEET = readFileSync(new URL('../../src/renderer/styles/looks.css', import.meta.url), 'utf8')
/**
 * Comments go first, since braces inside them would upset the split. The pattern takes blocks
 * without inner braces, each with its selectors and its body.
 */
const RULES = [...STYLE_SHEET.replace(/\/\*.*?\*\//gs, '').matchAll(/([^{}]+)\{([^{}]*)\}/g)]

const COLLECTIONS = ['blue', 'amber', 'rose', 'lime', 'emerald', 'slate']
const SURFACES = ['bg', 'side', 'card', 'card2', 'pop', 'muted']
const WASHES = ['aibg', 'warnbg', 'badbg', 'accbg']

/** Everything written can be read, and every mark can be seen. */
const PAIRS: { inks: string[]; on: string[]; least: number }[] = [
  {
    inks: ['tx'],
    on: [...SURFACES, ...WASHES, 'raise', 'raise2', ...COLLECTIONS.map((name) => `ct-${name}`)],
    least: 7,
  },
  { inks: ['tx2'], on: [...SURFACES, ...WASHES, 'raise'], least: 4.5 },
  { inks: ['tx3'], on: SURFACES, least: 4.5 },
  { inks: ['acctx'], on: ['bg', 'side', 'card', 'pop', 'accbg'], least: 4.5 },
  { inks: ['onacc'], on: ['acc'], least: 4.5 },
  { inks: ['aitx'], on: ['bg', 'card', 'aibg'], least: 4.5 },
  { inks: ['ok'], on: ['bg', 'card', 'ct-emerald'], least: 4.5 },
  { inks: ['warn'], on: ['bg', 'card', 'warnbg'], least: 4.5 },
  { inks: ['bad'], on: ['bg', 'card', 'pop', 'muted', 'badbg'], least: 4.5 },
  { inks: ['stopfg'], on: ['stopbg'], least: 4.5 },
  { inks: [1, 2, 3, 4, 5, 6, 7, 8].map((number) => `voice-${number}`), on: ['bg', 'card'], least: 4.5 },
  { inks: ['stopsq'], on: ['stopbg'], least: 3 },
  { inks: ['rec', 'acc2'], on: ['bg', 'side', 'card'], least: 3 },
  { inks: ['ai'], on: ['bg', 'card', 'aibg'], least: 3 },
  { inks: COLLECTIONS.map((name) => `c-${name}`), on: ['card', 'side'], least: 3 },
]

describe.each([...LIGHT_LOOKS, ...DARK_LOOKS])('%s', (look) => {
  const colour = coloursOf(look)

  test('text and marks stand out from what they are drawn on', () => {
    for (const { inks, on, least } of PAIRS) {
      for (const ink of inks) {
        for (const surface of on) {
          // A soft expectation lets the loop go on, so one run lists every pair that is too faint.
          expect.soft(contrast(colour(ink), colour(surface)), `${ink} on ${surface}`).toBeGreaterThanOrEqual(least)
        }
      }
    }
  })

  test('the current line of the sidebar can be read', () => {
    for (const ink of ['tx', 'tx2']) {
      // The highlight is laid over the sidebar first, because the reader sees the two together.
      expect.soft(contrast(colour(ink), over(colour('here'), colour('side'))), ink).toBeGreaterThanOrEqual(4.5)
    }
  })

  test('text on glass can be read over the worst backdrop and over the aurora', () => {
    const onGlass = (ink: string, backdrop: Colour) => contrast(colour(ink), over(colour('glass'), backdrop))
    // The backdrop closest to the text is the worst: black under the text of a light look, white
    // under that of a dark one.
    const worst = parseColour(LIGHT_LOOKS.some((light) => light === look) ? '#000000' : '#ffffff')
    expect.soft(onGlass('tx', worst)).toBeGreaterThanOrEqual(4.5)

    for (const backdrop of ['aur-1', 'aur-2', 'aur-3', 'bg']) {
      for (const ink of ['tx', 'tx2']) {
        expect.soft(onGlass(ink, colour(backdrop)), `${ink} over ${backdrop}`).toBeGreaterThanOrEqual(4.5)
      }
    }
  })

  test('a collection never looks like a signal', () => {
    // Returns the open expectation, so each caller sets its own distance: 12 for marks and 2.3 for
    // washes.
    const apart = (one: string, other: string) =>
      expect.soft(difference(colour(one), colour(other)), `${one} and ${other}`)
    for (const name of COLLECTIONS) {
      for (const signal of ['ai', 'ok', 'warn', 'rec', 'acc']) apart(`ce-${name}`, signal).toBeGreaterThanOrEqual(12)
      for (const wash of WASHES) apart(`ct-${name}`, wash).toBeGreaterThanOrEqual(2.3)
    }
  })
})

/** Reads the tokens as they apply to a root in this look: later rules win. */
function coloursOf(look: string): (token: string) => Colour {
  const tokens = new Map<string, string>()
  for (const [, selectors = '', body = ''] of RULES) {
    // A rule counts if one of its selectors is exactly the root or this look. Longer selectors
    // that merely contain them are passed over.
    if (!selectors.split(',').some((selector) => [':root', `[data-look="${look}"]`].includes(selector.trim()))) continue
    for (const [, name = '', value = ''] of body.matchAll(/--qv-([\w-]+):\s*([^;]+);/g)) tokens.set(name, value)
  }
  return function colour(token): Colour {
    // A missing token turns into a text that names it, which then goes to the parser in place of a
    // colour.
    const value = tokens.get(token) ?? `the missing token ${token}`
    // A mix with transparent is the base colour at that opacity: 12% of acc gives the red, green
    // and blue of acc with an alpha of 0.12. The base is looked up by the same function, so it may
    // be any token.
    const [, base, percent] = value.match(/^color-mix\(in srgb, var\(--qv-([\w-]+)\) (\d+)%, transparent\)$/) ?? []
    if (!base) return parseColour(value)
    const [red, green, blue] = colour(base)
    return [red, green, blue, Number(percent) / 100]
  }
}
