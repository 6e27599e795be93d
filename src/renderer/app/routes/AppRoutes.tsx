/*
 * Maps each address of the application to a page or a redirect. Pages for signed-in use share one
 * guard, the sign-in page has the opposite one, and the kit page and the redirects stand outside
 * both. Several addresses lead to the same page element, which then has to tell them apart by the
 * address itself.
 */
import { PageErrorBoundary } from '@renderer/components/page/PageErrorBoundary'
import { ProtectedRoute } from '@renderer/components/session/ProtectedRoute'
import { PublicOnlyRoute } from '@renderer/components/session/PublicOnlyRoute'
import { Suspense } from 'react'
import { Navigate, Route, Routes } from 'react-router'
import { kitPage, pages } from './pages'
import { AskRedirect, FilesRedirect, LocalTranscriptViewerPage, SettingsRedirect } from './redirects'

/**
 * The router ranks routes by how specific they are, not by their order here: '/ask/prompts' wins
 * over '/ask/:id', and '*' takes just what nothing else matches. Guards without a path add nothing
 * to the address of the routes inside them. The redirects written with Navigate replace the
 * history entry, so Back does not land on the old address and bounce forward again. Their targets,
 * '/record' and '/', lie inside the guard for signed-in pages, so they need none of their own.
 */
export function AppRoutes() {
  // The boundary encloses Suspense, so an error thrown while a page is loaded or rendered reaches
  // it. Suspense has no fallback and shows nothing in place of a page that is still waiting.
  return (
    <PageErrorBoundary>
      <Suspense>
        <Routes>
          <Route element={<PublicOnlyRoute />}>
            <Route path="/sign-in" element={pages.signIn.element} />
          </Route>

          <Route element={<ProtectedRoute />}>
            <Route path="/" element={pages.home.element} />
            <Route path="/calendar" element={pages.calendar.element} />
            <Route path="/ask" element={pages.ask.element} />
            <Route path="/ask/prompts" element={pages.ask.element} />
            <Route path="/ask/:id" element={pages.ask.element} />
            <Route path="/people" element={pages.people.element} />
            <Route path="/collections" element={pages.collections.element} />
            <Route path="/collections/:id" element={pages.collection.element} />
            <Route path="/transcripts" element={pages.library.element} />
            <Route path="/transcripts/:id" element={pages.reader.element} />
            <Route path="/transcript/local/:stagingId" element={pages.reader.element} />
            <Route path="/record" element={pages.record.element} />
            <Route path="/upload" element={pages.transcribe.element} />
            <Route path="/screen-editor/:sessionId" element={pages.screenEditor.element} />
            <Route path="/recover" element={pages.recover.element} />
            <Route path="/settings" element={pages.settings.element} />
            <Route path="/help" element={pages.helpCenter.element} />
            <Route path="/support" element={pages.support.element} />
            <Route path="/meeting-notes" element={pages.meetingNotes.element} />
          </Route>

          <Route path="/kit" element={kitPage.element} />

          <Route path="/files" element={<FilesRedirect />} />
          <Route path="/account" element={<SettingsRedirect to="/settings?section=general" />} />
          <Route path="/integrations" element={<SettingsRedirect to="/settings?section=connected" />} />
          <Route path="/ai-chat/:id?" element={<AskRedirect />} />
          <Route path="/prompts/*" element={<AskRedirect />} />
          <Route path="/templates/*" element={<AskRedirect />} />
          <Route path="/local-transcript/:stagingId?" element={<LocalTranscriptViewerPage />} />
          <Route path="/meeting" element={<Navigate replace to="/record?tab=meeting" />} />
          <Route path="*" element={<Navigate replace to="/" />} />
        </Routes>
      </Suspense>
    </PageErrorBoundary>
  )
}
