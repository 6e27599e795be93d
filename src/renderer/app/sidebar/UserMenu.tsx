/*
 * Draws the button with the person's avatar and name, and the menu above it with the account page,
 * the local-mode switch, sign-out and quit. Leaving for the account page also has to settle where
 * the focus goes once the menu has closed. Sign-out first passes a guard, whose dialog stands
 * beside the menu and not in it, so that it does not vanish when the menu closes.
 */
import { MyAvatar } from '@renderer/components/session/MyAvatar'
import { useSignOutGuard } from '@renderer/components/session/use-sign-out-guard'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { Switch } from '@renderer/components/ui/Switch'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { useMyName } from '@renderer/lib/account/use-my-name'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { saveShowLocalMode, useShowLocalMode } from '@renderer/lib/local-mode/show-local-mode'
import { usePageFocusAfter } from '@renderer/lib/navigation/page-focus'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { queryClient } from '@renderer/lib/query-client'
import { performSignOutCleanup } from '@renderer/lib/session/cleanup'
import { ChevronsUpDown, CircleUserRound, Laptop, LogOut, Power } from 'lucide-react'
import { frameWords } from '../words'

export function UserMenu() {
  const { t } = useT(frameWords)
  const goTo = useGoTo()
  const user = useAuthStore((auth) => auth.user)
  // A missing name falls back to the email address, and with no user at all to an empty text, so
  // the button still renders.
  const name = useMyName() ?? user?.email ?? ''
  const { guard, dialog } = useSignOutGuard(goTo)
  const focus = usePageFocusAfter()

  function openAccount() {
    // This comes before the navigation, so that the menu's close handler, which belongs to the
    // same helper, already knows that a page is being opened.
    focus.leaveForPage()
    goTo('/settings?section=general')
  }

  async function signOut() {
    // The cleanup runs first, with the id of the user who is still signed in. Only then does the
    // store sign out, and the address changes last, replacing the entry so that Back does not lead
    // to the page that was left. If one step rejects, the later ones do not run.
    await performSignOutCleanup(queryClient, user?.id)
    await useAuthStore.getState().signOut()
    goTo('/sign-in', { replace: true })
  }

  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger
          data-user-menu={user?.id}
          className="-outline-offset-2! in-data-short:mt-0 mt-1 flex h-11 in-data-short:h-9.5 shrink-0 items-center gap-2.5 rounded-control px-2 rail:px-0 rail:justify-center transition-colors hover:bg-hover aria-expanded:bg-here"
        >
          <span aria-hidden className="contents">
            <MyAvatar />
          </span>
          <bdi className="rail:sr-only truncate font-label">{name}</bdi>
          <ChevronsUpDown className="ms-auto rail:hidden size-3.5 text-tx3" />
        </DropdownMenuTrigger>
        <DropdownMenuContent
          side="top"
          align="start"
          className="min-w-62 max-w-90"
          onCloseAutoFocus={focus.onCloseAutoFocus}
        >
          <DropdownMenuLabel className="flex">
            <bdi className="truncate">{user?.email}</bdi>
          </DropdownMenuLabel>
          <DropdownMenuItem onSelect={openAccount}>
            <CircleUserRound />
            {t('userMenuAccount')}
          </DropdownMenuItem>
          <ShowLocalModeItem />
          <DropdownMenuSeparator />
          <DropdownMenuItem onSelect={() => guard(signOut)}>
            <LogOut className="rtl:-scale-x-100" />
            {t('userMenuSignOut')}
          </DropdownMenuItem>
          <DropdownMenuItem onSelect={() => desktop.app.quit().catch(logFailure('[UserMenu] quit failed:'))}>
            <Power />
            {t('quit')}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      {dialog}
    </>
  )
}

/** The switch moves when the main process says that the setting changed, in this window as in every other. */
function ShowLocalModeItem() {
  const { t } = useT(frameWords)
  const { showLocalMode } = useShowLocalMode()

  function toggle(event: Event) {
    // Without this the menu would close on the choice, and nobody would see the switch move.
    event.preventDefault()
    // Nothing is set here ahead of the answer, so after a failed save the switch simply stays
    // where it was.
    saveShowLocalMode(!showLocalMode).catch((error) => console.warn('[UserMenu] show_local_mode save failed:', error))
  }

  // The item carries the checkbox role and its state. The switch inside is inert: it takes neither
  // focus nor presses, so a press anywhere on the row counts once.
  return (
    <DropdownMenuItem role="menuitemcheckbox" aria-checked={showLocalMode} onSelect={toggle}>
      <Laptop />
      <span className="me-auto pe-3">{t('userMenuShowLocalMode')}</span>
      <Switch inert checked={showLocalMode} />
    </DropdownMenuItem>
  )
}
