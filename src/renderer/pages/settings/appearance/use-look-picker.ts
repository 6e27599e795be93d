import { useAuthStore } from '@renderer/lib/account/auth-store'
import { areSameLooks, type Look, type Looks, useLooks, withLook, writeStoredLooks } from '@renderer/lib/appearance'
import { accountLooksQuery, saveAccountLooks } from '@renderer/lib/appearance/account-looks'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryClient } from '@renderer/lib/query-client'
import { errorMessage } from '@shared/errors'
import { useRef } from 'react'
import { settingsWords } from '../words'

interface Saves {
  /** What the account took last. */
  confirmed: Looks
  /** The newest pick, until it is saved or has failed. */
  wanted: Looks | null
  /** They go out one after the other, so that a slow one cannot overwrite a later one on the account. */
  last: Promise<void>
}

/** A pick shows at once. When the newest one cannot be saved, the last pair that the account took comes back. */
export function useLookPicker(): { looks: Looks; pick: (look: Look) => void } {
  const userId = useAuthStore(({ user }) => user?.id)
  const looks = useLooks()
  const saves = useRef<Saves>({ confirmed: looks, wanted: null, last: Promise.resolve() }).current

  function pick(look: Look) {
    const picked = withLook(looks, look)
    if (!userId || areSameLooks(picked, looks)) return
    // While a save is running, the pair on screen is not yet one to fall back to.
    if (!saves.wanted) saves.confirmed = looks
    saves.wanted = picked
    show(userId, picked)
    saves.last = saves.last.then(() => save(saves, userId, picked))
  }

  return { looks, pick }
}

async function save(saves: Saves, userId: string, picked: Looks): Promise<void> {
  const isLatestPick = () => saves.wanted === picked && useAuthStore.getState().user?.id === userId
  if (!isLatestPick()) return
  try {
    saves.confirmed = await saveAccountLooks(picked)
  } catch (error) {
    console.error('[Appearance] save failed:', errorMessage(error))
    const { t } = getT(settingsWords)
    if (isLatestPick()) notify('error', t('v2SettingsAppearanceSaveFailed'), { body: t('notSavedOnAccount') })
  }
  if (!isLatestPick()) return
  saves.wanted = null
  show(userId, saves.confirmed)
}

function show(userId: string, looks: Looks): void {
  const { queryKey } = accountLooksQuery(userId)
  // A read that is still on its way would bring the older pair back.
  void queryClient.cancelQueries({ queryKey })
  queryClient.setQueryData(queryKey, looks)
  writeStoredLooks(userId, looks)
}
