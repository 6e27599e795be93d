import { Button } from '@renderer/components/ui/Button'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { useT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { PageTemplate } from './PageTemplate'
import { pageWords } from './words'

interface ComingProps {
  heading: string
  /** One sentence on what will be here. */
  description: string
  /** The way onward; the library when none is given. */
  action?: ReactNode
  children?: ReactNode
}

/** Shown at the address of a page that is not built yet. */
export function ComingPage({ title, ...coming }: ComingProps & { title: string }) {
  return (
    <PageTemplate title={title}>
      <Coming {...coming} />
    </PageTemplate>
  )
}

export function Coming({ heading, description, action, children }: ComingProps) {
  const { t } = useT(pageWords)
  const toLibrary = (
    <Button asChild>
      <Link to={PLACES.all.href}>{t('goToRecordings')}</Link>
    </Button>
  )
  return (
    <div className="flex h-full flex-1 flex-col items-center justify-center pb-[8%]">
      <EmptyState accent title={heading} description={description} action={action ?? toLibrary} className="pb-5" />
      {children ?? <p className="text-small text-tx3">{t('comingNote')}</p>}
    </div>
  )
}
