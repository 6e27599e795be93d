/*
 * Draws a dropdown in which one of the visible AI models is chosen, and reports the choice to its
 * parent, which holds it. The list depends on the available models and on the role of the user.
 * Null outside and the empty string inside mean the same, because the radio items carry strings:
 * null becomes '' for the lookup, and '' becomes null again in `onSelect`.
 */
import { Button } from '@renderer/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { visibleModelsFor } from '@renderer/lib/ai/model-list'
import { useAvailableModels } from '@renderer/lib/ai/use-available-models'
import { modelWords } from '@renderer/lib/ai/words'
import { useT } from '@renderer/lib/i18n'
import { ChevronDown, Cpu } from 'lucide-react'
import { Fragment } from 'react'

interface TranscriptModelSelectorProps {
  /** Null: the service chooses. */
  selectedModel: string | null
  onSelect(model: string | null): void
}

/** Nothing is drawn when there is no choice. */
export function TranscriptModelSelector({ selectedModel, onSelect }: TranscriptModelSelectorProps) {
  const { t } = useT(modelWords)
  const role = useAuthStore(({ userProfile }) => userProfile?.role)
  const models = visibleModelsFor(useAvailableModels(selectedModel ?? undefined), role)
  // A model that is not in the list shows the first entry as selected, without `onSelect` being
  // called.
  const selected = models.find(({ value }) => value === (selectedModel ?? '')) ?? models[0]
  // Stands after the hooks, since they have to run in the same order on each render.
  if (!selected || models.length < 2) return null

  // A group heading is drawn where the group differs from that of the entry before, so entries of
  // one group have to be neighbours: groups A, B, A would show the heading A twice.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" size="sm" aria-label={t('meetingAiModelChosen', { name: selected.label })}>
          {selected.isLocal && <Cpu className="size-3.5" />}
          <bdi className="max-w-36 truncate">{selected.label}</bdi>
          <ChevronDown className="size-3.5" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="max-w-80">
        <DropdownMenuRadioGroup
          aria-label={t('meetingAiModel')}
          value={selected.value}
          onValueChange={(value) => onSelect(value || null)}
        >
          {models.map(({ value, label, description, group }, index) => (
            <Fragment key={value}>
              {group && group !== models[index - 1]?.group && <DropdownMenuLabel inset>{group}</DropdownMenuLabel>}
              <DropdownMenuRadioItem value={value}>
                <span className="min-w-0">
                  <bdi className="block truncate">{label}</bdi>
                  {description && <span className="block whitespace-normal text-note text-tx3">{description}</span>}
                </span>
              </DropdownMenuRadioItem>
            </Fragment>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
