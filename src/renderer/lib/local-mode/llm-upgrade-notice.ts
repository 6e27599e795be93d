/** Offers a newer version of the language model on this computer, until the person has answered. */
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { formatModelSize } from '@renderer/lib/progress/sizes'
import { queryClient } from '@renderer/lib/query-client'
import { getDesktopSetting, loadDesktopSettings, setDesktopSetting } from '@renderer/lib/settings'
import { llmUpgradeNoticeSettingKey, pendingLlmUpgrade } from '@shared/models/llm-upgrades'
import { installSet } from './install-set'
import { manifestQuery } from './manifest'
import { formatModelDisplayName } from './model-names'
import { refreshModelStates, useModelStatesStore } from './model-states'
import { localModeWords } from './words'

/** Rejects when the catalogue cannot be read; the next start asks again. */
export async function offerLlmUpgrade(): Promise<void> {
  await Promise.all([refreshModelStates(), loadDesktopSettings()])
  const stateOf = (modelId: string) => useModelStatesStore.getState().states[modelId]?.state
  const isUnanswered = (modelId: string) => !getDesktopSetting(llmUpgradeNoticeSettingKey(modelId))
  // Most people have no such model, and need no request for the catalogue.
  if (!pendingLlmUpgrade(stateOf, isUnanswered)) return

  const { models } = await queryClient.fetchQuery(manifestQuery)
  const entryOf = (modelId: string) => models.find(({ id }) => id === modelId)
  const upgrade = pendingLlmUpgrade(stateOf, (id) => isUnanswered(id) && entryOf(id) !== undefined)
  const entry = upgrade && entryOf(upgrade.to)
  if (!entry) return

  const { t } = getT(localModeWords)
  const remember = (answer: string) =>
    setDesktopSetting(llmUpgradeNoticeSettingKey(entry.id), answer).catch((error) =>
      console.warn('[Models] the answer to the update notice was not kept:', error),
    )
  notify('info', t('llmUpgradeTitle', { model: formatModelDisplayName(upgrade.from) }), {
    id: 'llm-upgrade',
    body: t('llmUpgradeBody'),
    duration: Number.POSITIVE_INFINITY,
    action: {
      label: t('llmUpgradeGet', { size: formatModelSize(entry.size_bytes) }),
      onClick: () => {
        void remember('accepted')
        void installSet([entry.id])
      },
    },
    cancel: { label: t('llmUpgradeKeep'), onClick: () => void remember('declined') },
  })
}
