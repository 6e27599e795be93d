import { expect, test } from 'vitest'
import { askRedirectTarget, filesRedirect, withQueryOf } from './redirect-targets'

test.each([
  ['?from=tray', '/settings?section=connected', '/settings?from=tray&section=connected'],
  ['?section=old&x=1', '/settings?section=general', '/settings?section=general&x=1'],
  ['', '/settings', '/settings'],
])('the query %j joins %s', (search, to, expected) => {
  expect(withQueryOf(search, to)).toBe(expected)
})

test.each([
  ['', '/transcripts?layout=table'],
  ['?folder=col-1&cloud_connected=drive', '/transcripts?cloud_connected=drive&in=collection%3Acol-1&layout=table'],
  ['?collection=%20&folder=b', '/transcripts?in=collection%3Ab&layout=table'],
  ['?trash=true&folder=b', '/transcripts?in=trash'],
  ['?trash=1', '/transcripts?layout=table'],
])('the old file list with %j', (search, expected) => {
  expect(filesRedirect(search)).toBe(expected)
})

test.each([
  ['/ai-chat/', '/ask'],
  ['/ai-chat/local%3Aabc', '/ask/local%3Aabc'],
  ['/prompts/7', '/ask/prompts'],
  ['/templates', '/ask/prompts?view=blueprints'],
  ['/prompts-old', null],
])('the old Ask address %s', (path, expected) => {
  expect(askRedirectTarget(path)).toBe(expected)
})
