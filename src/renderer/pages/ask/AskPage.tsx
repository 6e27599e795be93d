import { ComingPage } from '@renderer/components/page/ComingPage'
import { BlueprintLibrary } from '@renderer/components/prompts/BlueprintLibrary'
import { PromptLibrary } from '@renderer/components/prompts/PromptLibrary'
import { readPromptsView } from '@renderer/components/prompts/PromptsViewSwitch'
import { useT } from '@renderer/lib/i18n'
import { useMatch, useSearchParams } from 'react-router'
import { askWords } from './words'

export default function AskPage() {
  const { t } = useT(askWords)
  const [query] = useSearchParams()
  if (useMatch('/ask/prompts')) return readPromptsView(query) === 'prompts' ? <PromptLibrary /> : <BlueprintLibrary />
  return <ComingPage title={t('v2AskTitle')} heading={t('comingAskTitle')} description={t('comingAskBody')} />
}
