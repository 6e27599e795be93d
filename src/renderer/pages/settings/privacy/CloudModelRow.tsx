import { Button } from '@renderer/components/ui/Button'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { useAiSettings } from '@renderer/lib/ai/use-ai-settings'
import { commonWords, useT } from '@renderer/lib/i18n'
import { formatModelDisplayName } from '@renderer/lib/local-mode/model-names'
import { notify } from '@renderer/lib/notify'
import { groupBy } from '@shared/group-by'
import { useMutation } from '@tanstack/react-query'
import { Link } from 'react-router'
import { DesktopSelect, SettingsRow } from '../rows'
import { settingsWords } from '../words'
import { privacyWords } from './words'

interface CloudModel {
  providerId: string
  model: string
}

const nameOf = ({ model }: Pick<CloudModel, 'model'>) => formatModelDisplayName(model)

/** The account's choice of the model that writes in the cloud. */
export function CloudModelRow() {
  const { t } = useT(privacyWords)
  const common = useT(commonWords)
  const settings = useT(settingsWords)
  const { providers, defaultProviderId, defaultModel, loading, error, refresh, updatePrefs } = useAiSettings()
  const choice = useMutation({
    // One after the other: the last choice is the one that stays.
    scope: { id: 'cloud-model' },
    mutationFn: ({ providerId, model }: CloudModel) => updatePrefs(providerId, model),
    onError(cause) {
      console.warn('[Settings] the model of cloud AI was not saved:', cause)
      notify('error', t('cloudModelNotSaved'))
    },
  })

  const label = t('cloudModel')
  if (loading) {
    return (
      <SettingsRow label={label} description={t('cloudModelNote')}>
        <Skeleton className="h-9 w-52" />
      </SettingsRow>
    )
  }
  if (error) {
    return (
      <SettingsRow label={label} description={t('cloudModelsNotLoaded')}>
        <Button onClick={refresh}>{common.t('tryAgain')}</Button>
      </SettingsRow>
    )
  }

  const offered = providers.flatMap(({ providerId, id, availableModels = [] }) =>
    availableModels.map((model) => ({ providerId: providerId ?? id ?? '', model })),
  )
  // Two versions of a model have one name. The newer comes first.
  const models = [...groupBy(offered, nameOf).values()].flatMap(([newest]) => newest ?? [])
  const [only, ...others] = models
  if (!only) {
    return (
      <SettingsRow label={label} description={t('readerCloudNoModel')}>
        <Button asChild>
          <Link to="/settings?section=models">{settings.t('localMode')}</Link>
        </Button>
      </SettingsRow>
    )
  }
  if (others.length === 0) {
    return (
      <SettingsRow label={label} description={t('cloudModelOnly')}>
        <bdi>{nameOf(only)}</bdi>
      </SettingsRow>
    )
  }

  // What was picked shows while it is being saved.
  const shown = choice.isPending ? choice.variables : { providerId: defaultProviderId, model: defaultModel }
  const shownIndex = models.findIndex((each) => nameOf(each) === (shown.model && nameOf({ model: shown.model })))
  return (
    <DesktopSelect
      id="cloud-ai-model"
      label={label}
      description={t('cloudModelNote')}
      value={String(shownIndex)}
      options={models.map((model, index) => ({ value: String(index), label: nameOf(model) }))}
      onChange={(index) => {
        const picked = models[Number(index)]
        if (picked) choice.mutate(picked)
      }}
    />
  )
}
