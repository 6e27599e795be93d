import type { Words } from '@renderer/lib/i18n/define'
import { DEFAULT_MAIN_STRINGS } from '@shared/main-strings'
import { parseMessage } from '@shared/messages/parse'
import { expect, test } from 'vitest'

/** Without the hooks whose names end alike. */
const WORD_FILES = import.meta.glob(['../../src/renderer/**/{words,*-words}.ts', '!**/use-*.ts'], {
  eager: true,
}) as Record<string, Record<string, Words>>

const MESSAGES = [
  ...Object.values(WORD_FILES).flatMap((exports) => Object.values(exports)),
  { namespace: 'mainProcess', messages: DEFAULT_MAIN_STRINGS },
].flatMap(({ namespace, messages }) =>
  Object.entries<string>(messages).map(([key, message]) => [`${namespace}.${key}`, message] as const),
)

test('every English message parses', () => {
  expect(MESSAGES).toContainEqual(['common.cancel', 'Cancel'])
  for (const [id, message] of MESSAGES) expect.soft(() => parseMessage(message), id).not.toThrow()
})

test('no two areas give the same id different messages', () => {
  const messageOfId = new Map(MESSAGES)
  for (const [id, message] of MESSAGES) expect.soft(messageOfId.get(id), id).toBe(message)
})
