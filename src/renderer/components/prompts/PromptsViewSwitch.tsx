import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { useT } from '@renderer/lib/i18n'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { promptWords } from './words'

type PromptsView = 'prompts' | 'blueprints'

const ADDRESS_OF: Record<PromptsView, string> = {
  prompts: '/ask/prompts',
  blueprints: '/ask/prompts?view=blueprints',
}

export function readPromptsView(query: URLSearchParams): PromptsView {
  return query.get('view') === 'blueprints' ? 'blueprints' : 'prompts'
}

export function PromptsViewSwitch({ view }: { view: PromptsView }) {
  const { t } = useT(promptWords)
  const goTo = useGoTo()
  return (
    <SegmentedControl
      aria-label={t('promptsView')}
      value={view}
      onValueChange={(next) => goTo(ADDRESS_OF[next], { replace: true })}
    >
      <Segment value="prompts">{t('promptsTitle')}</Segment>
      <Segment value="blueprints">{t('blueprintsTitle')}</Segment>
    </SegmentedControl>
  )
}
