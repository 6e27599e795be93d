/*
 * Catches what a page throws while drawing and offers a retry or the way home. The retry clears
 * the failure at the same address, while a navigation clears it through the changed `resetKey`.
 */
import { Button } from '@renderer/components/ui/Button'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { useT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import type { ReactNode } from 'react'
import { Link, useLocation } from 'react-router'
import { ErrorBoundary } from './ErrorBoundary'
import { pageWords } from './words'

/** A page that throws shows this in its place. The frame lives on, and the next navigation starts afresh. */
export function PageErrorBoundary({ children }: { children: ReactNode }) {
  // Each navigation gives a new object, and the boundary compares by identity. So even a link to
  // the same address gives the page another try.
  const location = useLocation()
  return (
    <ErrorBoundary resetKey={location} fallback={(retry) => <PageFailed onRetry={retry} />}>
      {children}
    </ErrorBoundary>
  )
}

function PageFailed({ onRetry }: { onRetry(): void }) {
  const { t } = useT(pageWords)
  return (
    <EmptyState
      role="alert"
      className="m-auto"
      title={t('pageFailedTitle')}
      description={t('pageFailedBody')}
      action={
        <>
          <Button onClick={onRetry}>{t('pageFailedRetry')}</Button>
          <Button asChild variant="ghost">
            <Link to={PLACES.home.href}>{t('goHome')}</Link>
          </Button>
        </>
      }
    />
  )
}
