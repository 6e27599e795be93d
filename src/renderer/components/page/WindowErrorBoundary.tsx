import { Button } from '@renderer/components/ui/Button'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { useT } from '@renderer/lib/i18n'
import type { ReactNode } from 'react'
import { ErrorBoundary } from './ErrorBoundary'
import { pageWords } from './words'

/** The last resort: without it a failure outside the page would leave a blank window, which has no buttons to close it. */
export function WindowErrorBoundary({ children }: { children: ReactNode }) {
  return <ErrorBoundary fallback={() => <WindowFailed />}>{children}</ErrorBoundary>
}

function WindowFailed() {
  const { t } = useT(pageWords)
  return (
    <div className="fixed inset-0 flex bg-bg">
      <EmptyState
        role="alert"
        className="m-auto"
        title={t('windowFailedTitle')}
        description={t('windowFailedBody')}
        action={<Button onClick={() => location.reload()}>{t('windowFailedReload')}</Button>}
      />
    </div>
  )
}
