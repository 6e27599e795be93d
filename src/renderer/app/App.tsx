import { desktop } from '@renderer/lib/desktop'
import { lazy, useEffect, useState } from 'react'
import { HashRouter } from 'react-router'
import { AppContent } from './AppContent'

const DbUnavailableScreen = lazy(() => import('./database/DbUnavailableScreen'))

/** The root of the main window, and of the notes panel. */
export function App() {
  const [isDbUnavailable, setIsDbUnavailable] = useState<boolean>()
  useEffect(() => void desktop.app.isDbUnavailable().then(setIsDbUnavailable, () => setIsDbUnavailable(false)), [])

  if (isDbUnavailable === undefined) return null
  if (isDbUnavailable) return <DbUnavailableScreen />
  return (
    <HashRouter>
      <AppContent />
    </HashRouter>
  )
}
