import { Button } from '@renderer/components/ui/Button'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { Switch } from '@renderer/components/ui/Switch'
import { commonWords, listNames, packLanguageName, useT } from '@renderer/lib/i18n'
import { SUPPORT_ROUTE, type SupportRouteState, termPackRequestTicket } from '@renderer/lib/support/support-link'
import { useSetTermPackFamily, useTermPacks } from '@renderer/lib/vocabulary/term-packs'
import type { TermPackFamily, TermPackSubject } from '@shared/cloud/term-packs'
import {
  BriefcaseBusiness,
  Cpu,
  Ear,
  Headphones,
  Landmark,
  type LucideIcon,
  Scale,
  Stethoscope,
  UsersRound,
} from 'lucide-react'
import { useId, useState } from 'react'
import { Link } from 'react-router'
import { SettingsCard } from '../SettingsCard'
import { TermPackPreview } from './TermPackPreview'
import { termPackWords } from './words'

const ICONS: Record<TermPackSubject, LucideIcon> = {
  audiology: Ear,
  'hearing-tech': Headphones,
  'doctor-visit': Stethoscope,
  'technology-and-brands': Cpu,
  'business-meetings': BriefcaseBusiness,
  legal: Scale,
  finance: Landmark,
  hr: UsersRound,
}

/** Ready-made words for a subject. Any number of them may be on. */
export function TermPacksCard() {
  const { t } = useT(termPackWords)
  const common = useT(commonWords)
  const { overview, off, failed, refetch } = useTermPacks()
  const [refused, setRefused] = useState<TermPackSubject>()
  const [preview, setPreview] = useState<TermPackFamily>()
  const [isPreviewOpen, setPreviewOpen] = useState(false)
  const { mutate: setFamily } = useSetTermPackFamily(setRefused)
  if (off) return null
  if (failed) {
    const retry = <Button onClick={() => refetch()}>{common.t('tryAgain')}</Button>
    return <SettingsCard title={t('title')} note={t('unavailable')} control={retry} />
  }
  if (!overview) return null

  function toggle(family: TermPackSubject, enabled: boolean) {
    setRefused(undefined)
    setFamily({ family, enabled })
  }

  const ticket: SupportRouteState = { newTicket: termPackRequestTicket(overview.language) }
  return (
    <SettingsCard
      title={t('title')}
      control={
        <Button asChild variant="ghost" size="sm">
          <Link to={SUPPORT_ROUTE} state={ticket}>
            {t('ask')}
          </Link>
        </Button>
      }
    >
      {refused && <NotificationBanner intent="error" title={t('switchFailed', { subject: t(refused) })} />}
      <div className="@container -my-2">
        <ul className="grid @min-[720px]:grid-cols-2 gap-x-9">
          {overview.families.map((family) => (
            <Subject
              key={family.family}
              family={family}
              language={overview.language}
              onToggle={(enabled) => toggle(family.family, enabled)}
              onPreview={() => {
                setPreview(family)
                setPreviewOpen(true)
              }}
            />
          ))}
        </ul>
      </div>
      {preview && (
        <TermPackPreview
          family={preview}
          language={overview.language}
          open={isPreviewOpen}
          onOpenChange={setPreviewOpen}
        />
      )}
    </SettingsCard>
  )
}

interface SubjectProps {
  family: TermPackFamily
  /** Of the recordings. */
  language: string
  onToggle(enabled: boolean): void
  onPreview(): void
}

function Subject({ family: { family, pack, enabled, hiddenCount }, language, onToggle, onPreview }: SubjectProps) {
  const { t } = useT(termPackWords)
  const Icon = ICONS[family]
  const id = useId()
  const nameOf = (lang: string, region: string | null) => packLanguageName(lang, region, t('everyLanguage'))
  const facts = pack && [
    nameOf(pack.lang, pack.region),
    t('version', { count: pack.termCount }),
    ...(hiddenCount > 0 ? [t('hiddenCount', { count: hiddenCount })] : []),
  ]
  return (
    <li className="flex min-h-16 items-center gap-3 py-2">
      <Icon aria-hidden className="shrink-0 text-tx3" />
      <div className="min-w-0 flex-1">
        <label htmlFor={id} className="font-label">
          {t(family)}
        </label>
        <p className="truncate text-small text-tx2">
          {pack ? listNames(pack.examples) : t('noVersion', { language: nameOf(language, null) })}
        </p>
        {facts && <p className="truncate text-note text-tx3">{facts.join(' · ')}</p>}
      </div>
      {pack && (
        <Button variant="ghost" size="sm" aria-label={t('previewOf', { subject: t(family) })} onClick={onPreview}>
          {t('preview')}
        </Button>
      )}
      <Switch id={id} checked={enabled && pack !== null} disabled={!pack} onCheckedChange={onToggle} />
    </li>
  )
}
