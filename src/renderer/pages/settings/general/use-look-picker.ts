import { areSameLooks, type Look, type Looks, useLooks, withLook, writeStoredLooks } from '@renderer/lib/appearance'
import { accountLooksQuery, saveAccountLooks } from '@renderer/lib/appearance/account-looks'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryClient } from '@renderer/lib/query-client'
import { useAuthStore } from '@renderer/stores/auth'
import { errorMessage } from '@shared/errors'
import { useRef } from 'react'

/** A pick shows at once. When the newest one cannot be saved, the last pair that the account took comes back. */
export function useLookPicker(): { looks: Looks; pick: (look: Look) => Promise<void> } {
  const userId = useAuthStore(({ user }) => user?.id)
  const looks = useLooks()
  const saves = useRef({ confirmed: looks, latest: 0, running: 0 }).current

  async function pick(look: Look) {
    const picked = withLook(looks, look)
    if (!userId || areSameLooks(picked, looks)) return
    // While a save is running, the pair on screen is not yet one to fall back to.
    if (saves.running === 0) saves.confirmed = looks
    const attempt = ++saves.latest
    saves.running += 1
    show(userId, picked)

    try {
      saves.confirmed = await saveAccountLooks(picked)
    } catch (error) {
      console.error('[Appearance] save failed:', errorMessage(error))
      const { t } = getT('settings')
      notify('error', t('v2SettingsAppearanceSaveFailed'), { body: t('notSavedOnAccount') })
    }
    saves.running -= 1
    if (attempt === saves.latest || saves.running === 0) show(userId, saves.confirmed)
  }

  return { looks, pick }
}

function show(userId: string, looks: Looks): void {
  const { queryKey } = accountLooksQuery(userId)
  // A read that is still on its way would bring the older pair back.
  void queryClient.cancelQueries({ queryKey })
  queryClient.setQueryData(queryKey, looks)
  writeStoredLooks(userId, looks)
}
