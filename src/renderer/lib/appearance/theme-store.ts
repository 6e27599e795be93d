/*
 * Holds the chosen theme mode and the light or dark theme that it resolves to. The store starts
 * from local storage; initialize then marks the page and begins to follow the system and the
 * desktop setting. Changes from all of these go through applyMode, which updates the page, local
 * storage and the store together.
 */
import { isUnserved } from '@renderer/lib/desktop'
import { localStore } from '@renderer/lib/local-store'
import {
  getDesktopSetting,
  loadDesktopSettings,
  onDesktopSettingChanged,
  setDesktopSetting,
} from '@renderer/lib/settings'
import { create } from 'zustand'
import { withoutTransitions } from './without-transitions'

const THEME_MODES = ['system', 'light', 'dark'] as const
export type ThemeMode = (typeof THEME_MODES)[number]
export type ResolvedTheme = 'light' | 'dark'

/**
 * The mode is kept twice under this key. Local storage can be read before the first paint; the desktop setting
 * outlives a crash and reaches the other windows, so it takes precedence.
 */
const THEME_MODE_KEY = 'theme_mode'

interface ThemeState {
  mode: ThemeMode
  resolvedTheme: ResolvedTheme
  /** Applies at once. When the mode cannot be stored, it is taken back and the call rejects. */
  setMode: (mode: ThemeMode) => Promise<void>
  initialize: () => void
}

/**
 * This must stand above the store, which calls resolve while it is being created.
 */
const systemPrefersDark = window.matchMedia('(prefers-color-scheme: dark)')
let isFollowing = false
/**
 * Set by the first setMode, so that a stored mode that loads later does not replace what the
 * person has just picked.
 */
let hasPicked = false

export const useThemeStore = create<ThemeState>((_set, get) => ({
  mode: readLocalMode(),
  resolvedTheme: resolve(readLocalMode()),

  async setMode(mode) {
    const before = get().mode
    hasPicked = true
    applyMode(mode)
    try {
      await setDesktopSetting(THEME_MODE_KEY, mode)
    } catch (error) {
      // Here the mode stays applied and in local storage, and the call resolves.
      if (isUnserved(error)) return
      // A newer mode may have been applied during the wait; going back to `before` would then undo
      // it.
      if (get().mode === mode) applyMode(before)
      throw error
    }
  },

  initialize() {
    applyMode(get().mode)
    if (isFollowing) return
    isFollowing = true
    systemPrefersDark.addEventListener('change', () => applyMode(get().mode))
    void followDesktopSetting()
  },
}))

async function followDesktopSetting(): Promise<void> {
  const follow = (stored: string | undefined) => isThemeMode(stored) && applyMode(stored)
  // Subscribing before the load means that a change made during it is not missed.
  onDesktopSettingChanged(THEME_MODE_KEY, follow)
  await loadDesktopSettings()
  if (!hasPicked) follow(getDesktopSetting(THEME_MODE_KEY))
}

function applyMode(mode: ThemeMode): void {
  const resolvedTheme = resolve(mode)
  // Colours that have a CSS transition would otherwise fade from the old theme to the new.
  withoutTransitions(() => {
    const root = document.documentElement
    root.classList.toggle('light-theme', resolvedTheme === 'light')
    root.classList.toggle('dark-theme', resolvedTheme === 'dark')
    root.dataset.theme = resolvedTheme
  })
  // Writes the mode, not the resolved theme, so 'system' is still followed after a restart.
  localStore.write(THEME_MODE_KEY, mode)
  useThemeStore.setState({ mode, resolvedTheme })
}

function resolve(mode: ThemeMode): ResolvedTheme {
  if (mode !== 'system') return mode
  return systemPrefersDark.matches ? 'dark' : 'light'
}

/**
 * A missing or unknown value counts as 'system'.
 */
function readLocalMode(): ThemeMode {
  const stored = localStore.read(THEME_MODE_KEY)
  return isThemeMode(stored) ? stored : 'system'
}

function isThemeMode(value: unknown): value is ThemeMode {
  return THEME_MODES.some((mode) => mode === value)
}
