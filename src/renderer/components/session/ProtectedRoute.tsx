import { useAuth } from '@renderer/lib/account/auth-store'
import { Navigate, Outlet, useLocation } from 'react-router'
import { SessionSpinner } from './SessionSpinner'

export function ProtectedRoute() {
  const { user, isInitialized, isLoading } = useAuth()
  const location = useLocation()
  if (!isInitialized || isLoading) return <SessionSpinner />
  if (!user) return <Navigate to="/sign-in" replace state={{ from: location }} />
  return <Outlet key={user.id} />
}
