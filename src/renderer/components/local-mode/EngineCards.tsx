import { cn } from '@renderer/components/ui/cn'
import { RadioCard, RadioGroup } from '@renderer/components/ui/RadioGroup'
import { useT } from '@renderer/lib/i18n'
import type { StartEngine } from '@renderer/lib/local-mode/start-engine'
import { Globe, Laptop, type LucideIcon } from 'lucide-react'
import { engineWords } from './engine-words'

const TONES = { ok: 'text-ok', warn: 'text-warn', accent: 'text-acctx' }

export interface EngineSide {
  description: string
  status?: { text: string; tone: keyof typeof TONES }
}

interface EngineCardsProps {
  value: StartEngine
  /** Also called for a click on the card that is picked already. */
  onChange(engine: StartEngine): void
  legend: string
  cloud: EngineSide
  local: EngineSide
  localOffered: boolean
  size?: 'large' | 'compact'
}

/** Where a recording is transcribed while it is spoken. */
export function EngineCards(props: EngineCardsProps) {
  const { value, onChange, legend, localOffered, size = 'large' } = props
  const { t } = useT(engineWords)
  const card = (engine: StartEngine, icon: LucideIcon, name: string) => (
    <RadioCard
      value={engine}
      data-testid={`engine-cards-${engine}`}
      onClick={() => engine === value && onChange(engine)}
      className={cn(size === 'large' && '@md:px-4.5 @md:py-4')}
    >
      <CardText icon={icon} name={name} isLarge={size === 'large'} {...props[engine]} />
    </RadioCard>
  )
  return (
    <div data-testid="engine-cards" data-engine={value} className="@container">
      <p id="engine-cards-legend" className="mb-2 font-label text-small">
        {legend}
      </p>
      <RadioGroup
        aria-labelledby="engine-cards-legend"
        value={value}
        onValueChange={onChange}
        className={cn('grid auto-cols-fr gap-3', size === 'large' ? 'min-[720px]:grid-flow-col' : '@xs:grid-flow-col')}
      >
        {card('cloud', Globe, t('v2StartCloud'))}
        {localOffered && card('local', Laptop, t('v2MeetingEngineLocal'))}
      </RadioGroup>
    </div>
  )
}

type CardTextProps = EngineSide & { icon: LucideIcon; name: string; isLarge: boolean }

function CardText({ icon: Icon, name, isLarge, description, status }: CardTextProps) {
  return (
    <>
      <span className={cn('flex items-center gap-2', isLarge ? 'font-strong @md:text-head' : 'font-label')}>
        <Icon className={cn('text-tx2', isLarge && 'size-4.5')} />
        {name}
      </span>
      <span className="mt-1 text-pretty text-small text-tx2">{description}</span>
      <span className={cn('mt-auto min-h-lh box-content pt-2 font-label text-small', status && TONES[status.tone])}>
        {status?.text}
      </span>
    </>
  )
}
