import { ComingPage } from '@renderer/components/page/ComingPage'
import { useT } from '@renderer/lib/i18n'
import { useMatch } from 'react-router'
import { askWords } from './words'

export default function AskPage() {
  const { t } = useT(askWords)
  if (useMatch('/ask/prompts')) {
    return (
      <ComingPage title={t('sidebarPrompts')} heading={t('comingPromptsTitle')} description={t('comingPromptsBody')} />
    )
  }
  return <ComingPage title={t('v2AskTitle')} heading={t('comingAskTitle')} description={t('comingAskBody')} />
}
