/*
 * Defines the light and dark looks as types and guards, and the pair of them that an account
 * chooses. Unknown values enter through parseLooks, which yields a complete pair or null, so the
 * helpers below it can rely on both sides being present.
 */
import { DARK_LOOKS, LIGHT_LOOKS } from '@shared/cloud/preferences'
import { isRecord } from '@shared/json'
import type { ResolvedTheme } from './theme-store'

export { DARK_LOOKS, LIGHT_LOOKS }

type LightLook = (typeof LIGHT_LOOKS)[number]
type DarkLook = (typeof DARK_LOOKS)[number]
export type Look = LightLook | DarkLook

/** An account's choice: the look for each theme. */
export interface Looks {
  light: LightLook
  dark: DarkLook
}

export const DEFAULT_LOOKS: Looks = { light: 'paper', dark: 'graphite' }

function isLightLook(value: unknown): value is LightLook {
  return LIGHT_LOOKS.some((look) => look === value)
}

function isDarkLook(value: unknown): value is DarkLook {
  return DARK_LOOKS.some((look) => look === value)
}

export function isLook(value: unknown): value is Look {
  return isLightLook(value) || isDarkLook(value)
}

/** One usable side is enough; the other then takes its default. */
export function parseLooks(value: unknown): Looks | null {
  if (!isRecord(value)) return null
  const { light, dark } = value
  if (!isLightLook(light) && !isDarkLook(dark)) return null
  return {
    light: isLightLook(light) ? light : DEFAULT_LOOKS.light,
    dark: isDarkLook(dark) ? dark : DEFAULT_LOOKS.dark,
  }
}

/**
 * The theme is used as the property name, so the fields of Looks must keep the names of the
 * resolved themes.
 */
export function lookFor(looks: Looks, theme: ResolvedTheme): Look {
  return looks[theme]
}

/**
 * Replaces the side that the look belongs to: 'midnight' on paper and graphite gives paper and
 * midnight.
 */
export function withLook(looks: Looks, look: Look): Looks {
  return isDarkLook(look) ? { ...looks, dark: look } : { ...looks, light: look }
}

/**
 * A null `other` equals no pair, since its sides read as undefined.
 */
export function areSameLooks(one: Looks, other: Looks | null): boolean {
  return one.light === other?.light && one.dark === other.dark
}
