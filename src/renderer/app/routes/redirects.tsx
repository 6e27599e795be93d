import { Navigate, useLocation, useParams } from 'react-router'
import { askRedirectTarget, filesRedirect, withQueryOf } from './redirect-targets'

export function SettingsRedirect({ to }: { to: string }) {
  return <Navigate replace to={withQueryOf(useLocation().search, to)} />
}

export function FilesRedirect() {
  const { search, hash } = useLocation()
  return <Navigate replace to={filesRedirect(search) + hash} />
}

/** A question for Ask is passed on in the navigation state. */
export function AskRedirect() {
  const { pathname, state } = useLocation()
  return <Navigate replace to={askRedirectTarget(pathname) ?? '/ask'} state={state} />
}

export function LocalTranscriptViewerPage() {
  const { stagingId } = useParams()
  return <Navigate replace to={stagingId ? `/transcript/local/${encodeURIComponent(stagingId)}` : '/transcripts'} />
}
