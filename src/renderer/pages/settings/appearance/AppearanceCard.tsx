/*
 * Lets the user choose the theme mode and one look each for light and dark. The mode goes straight
 * to the theme store. A look is shown first and saved to the account afterwards: pick updates the
 * query cache and the stored copy, then queues a save, which ends by showing what the account
 * holds. The `saves` object carries that state from one pick to the next.
 */
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { RadioCard, RadioGroup } from '@renderer/components/ui/RadioGroup'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import {
  areSameLooks,
  DARK_LOOKS,
  LIGHT_LOOKS,
  type Look,
  type Looks,
  useLooks,
  withLook,
  writeStoredLooks,
} from '@renderer/lib/appearance'
import { accountLooksQuery, saveAccountLooks } from '@renderer/lib/appearance/account-looks'
import { LOOK_NAMES } from '@renderer/lib/appearance/look-names'
import { type ResolvedTheme, type ThemeMode, useThemeStore } from '@renderer/lib/appearance/theme-store'
import { getT, useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryClient } from '@renderer/lib/query-client'
import { errorMessage } from '@shared/errors'
import { Check, Monitor, Moon, Sun } from 'lucide-react'
import { useRef } from 'react'
import { SettingsCard } from '../SettingsCard'
import { notifyNotSaved } from '../save-setting'
import { settingsWords } from '../words'

/**
 * Both groups share one `pick`. It receives just the look, and withLook works it into the pair.
 */
export function AppearanceCard() {
  const { t } = useT(settingsWords)
  const { looks, pick } = useLookPicker()
  return (
    <SettingsCard title={t('appearance')} note={t('appearanceNote')} control={<ThemeModeSwitch />}>
      <LookGroup theme="light" chosen={looks.light} onPick={pick} />
      <LookGroup theme="dark" chosen={looks.dark} onPick={pick} />
    </SettingsCard>
  )
}

function ThemeModeSwitch() {
  const { t } = useT(settingsWords)
  const { mode, setMode } = useThemeStore()

  function choose(next: ThemeMode) {
    // Storing the mode is asynchronous, so a failure arrives here after the click. It is logged
    // and the user is told.
    setMode(next).catch((error: unknown) => {
      console.error('[Settings] the theme was not stored:', error)
      notifyNotSaved()
    })
  }

  return (
    <SegmentedControl aria-label={t('theme')} value={mode} onValueChange={choose}>
      <Segment value="system">
        <Monitor className="size-3.5" />
        {t('themeSystem')}
      </Segment>
      <Segment value="light">
        <Sun className="size-3.5" />
        {t('themeLight')}
      </Segment>
      <Segment value="dark">
        <Moon className="size-3.5" />
        {t('themeDark')}
      </Segment>
    </SegmentedControl>
  )
}

/**
 * Keyed by the resolved theme, which is light or dark but never `system`.
 */
const LOOK_GROUPS = {
  light: { name: 'lightLook', looks: LIGHT_LOOKS },
  dark: { name: 'darkLook', looks: DARK_LOOKS },
} as const

interface LookGroupProps {
  theme: ResolvedTheme
  chosen: Look
  onPick: (look: Look) => void
}

function LookGroup({ theme, chosen, onPick }: LookGroupProps) {
  const { t } = useT(settingsWords)
  // Compares the resolved theme and not the mode, so one group is marked as shown even when the
  // mode follows the system.
  const isShown = useThemeStore(({ resolvedTheme }) => resolvedTheme === theme)
  const { name, looks } = LOOK_GROUPS[theme]
  return (
    <div>
      <div className="mb-2 flex items-baseline gap-2">
        <h3 className="font-label">{t(name)}</h3>
        {isShown && <span className="text-small text-tx3">{t('lookShownNow')}</span>}
      </div>
      <RadioGroup
        aria-label={t(name)}
        value={chosen}
        onValueChange={onPick}
        className="grid grid-cols-[repeat(auto-fit,minmax(7.5rem,1fr))] gap-3"
      >
        {looks.map((look) => (
          <RadioCard key={look} value={look} className="p-1.5">
            <LookPreview look={look} />
            <span className="wrap-anywhere flex items-center justify-between gap-2 px-2 pt-2 pb-1 font-label">
              {t(LOOK_NAMES[look])}
              {look === chosen && <Check className="text-acctx" />}
            </span>
          </RadioCard>
        ))}
      </RadioGroup>
    </div>
  )
}

/** A miniature window in its own look, whichever look the real one is in. */
function LookPreview({ look }: { look: Look }) {
  // Hidden from screen readers, since the name of the look stands below it. The look is set by the
  // data attribute on the outer element, and widths in percent let the drawing grow with its card.
  return (
    <span
      aria-hidden
      data-look-scope={look}
      data-look-preview={look}
      className="flex aspect-2/1 min-h-20 w-full overflow-hidden rounded-chip border bg-bg"
    >
      <span className="flex w-[34%] flex-col gap-1.5 bg-side p-[5%]">
        <span className="mb-0.5 h-2.5 rounded-[3px] bg-acc" />
        <span className="h-1 w-[70%] rounded-round bg-tx/40" />
        <span className="h-1 w-[60%] rounded-round bg-tx/40" />
      </span>
      <span className="flex flex-1 flex-col gap-2 p-[5%]">
        <span className="h-1.5 w-[60%] rounded-round bg-tx/85" />
        <span className="surface-1 flex flex-1 items-center gap-2 rounded-chip px-[8%] shadow-tier2">
          <LogoBars />
          <span className="flex flex-1 flex-col gap-1.5">
            <span className="h-1 rounded-round bg-tx/25" />
            <span className="h-1 w-[55%] rounded-round bg-ai/60" />
          </span>
        </span>
      </span>
    </span>
  )
}

interface Saves {
  /** What the account took last. */
  confirmed: Looks
  /** The newest pick, until it is saved or has failed. */
  wanted: Looks | null
  /** They go out one after the other, so that a slow one cannot overwrite a later one on the account. */
  last: Promise<void>
}

/** A pick shows at once. When the newest one cannot be saved, the last pair that the account took comes back. */
function useLookPicker(): { looks: Looks; pick: (look: Look) => void } {
  const userId = useAuthStore(({ user }) => user?.id)
  // The pair on screen, which may be ahead of the account while a save is under way.
  const looks = useLooks()
  // One object for the life of the component. Saves that are still queued and picks from later
  // renders have to see the same fields. The initial value counts on the first render only.
  const saves = useRef<Saves>({ confirmed: looks, wanted: null, last: Promise.resolve() }).current

  function pick(look: Look) {
    const picked = withLook(looks, look)
    // Without a user there is no account to save to, and an unchanged pair needs no request.
    if (!userId || areSameLooks(picked, looks)) return
    // While a save is running, the pair on screen is not yet one to fall back to.
    if (!saves.wanted) saves.confirmed = looks
    // The object itself marks the newest pick: saveLooks compares it by reference, not by content.
    saves.wanted = picked
    showLooks(userId, picked)
    // Say A is being saved when B and C are picked. B finds that it is no longer wanted and sends
    // nothing; C is sent next. If C fails, the pair that the account returned for A comes back.
    saves.last = saves.last.then(() => saveLooks(saves, userId, picked))
  }

  return { looks, pick }
}

async function saveLooks(saves: Saves, userId: string, picked: Looks): Promise<void> {
  // Asks the store for the user at the moment of the call, because someone else may have signed in
  // while the save was waiting or running.
  const isLatestPick = () => saves.wanted === picked && useAuthStore.getState().user?.id === userId
  if (!isLatestPick()) return
  try {
    // Recorded even if a newer pick is waiting, so that this pick has the right pair to fall back
    // to.
    saves.confirmed = await saveAccountLooks(picked)
  } catch (error) {
    console.error('[Appearance] save failed:', errorMessage(error))
    const { t } = getT(settingsWords)
    // A failed save that has been overtaken is only logged, as the newer pick is still to be
    // tried.
    if (isLatestPick()) notify('error', t('v2SettingsAppearanceSaveFailed'), { body: t('notSavedOnAccount') })
  }
  // Checked again because the await gave time for another pick. Going on would put an older pair
  // over the newer one on screen.
  if (!isLatestPick()) return
  saves.wanted = null
  // Serves both outcomes: after a success this is the account's answer, after a failure the pair
  // from before.
  showLooks(userId, saves.confirmed)
}

function showLooks(userId: string, looks: Looks): void {
  const { queryKey } = accountLooksQuery(userId)
  // A read that is still on its way would bring the older pair back.
  void queryClient.cancelQueries({ queryKey })
  // The cache and the stored copy are written together, so that they hold the same pair for this
  // user.
  queryClient.setQueryData(queryKey, looks)
  writeStoredLooks(userId, looks)
}
