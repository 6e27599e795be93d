import { useAuth } from '@renderer/lib/account/auth-store'
import { Navigate, Outlet } from 'react-router'
import { SessionSpinner } from './SessionSpinner'

/** Does not wait for a running sign-in, so that the form stays on screen. */
export function PublicOnlyRoute() {
  const { isAuthenticated, isInitialized } = useAuth()
  if (!isInitialized) return <SessionSpinner />
  return isAuthenticated ? <Navigate to="/" replace /> : <Outlet />
}
