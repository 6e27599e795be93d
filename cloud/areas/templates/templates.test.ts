/*
 * Follows one person's templates through creating, changing and cloning, while a second account
 * tries to reach them. The closing lists show that the refused calls changed nothing.
 */
import type { TemplateReply, TemplatesReply } from '@shared/cloud/templates'
import { startTestCloud } from '@test/fixtures/cloud'
import { expect, test } from 'vitest'

/**
 * Partly Japanese, so the comparison below also shows that such text comes back unaltered.
 */
const FIELDS = {
  name: '週次レビュー',
  emoji: 'Rocket',
  category: 'general',
  meeting_context: 'Weekly',
  sections_json: [{ heading: '予算', description: 'Money' }],
}

test('a person creates, copies and changes templates, and nobody else sees or changes them', async () => {
  const cloud = await startTestCloud()
  const [mara, tomas] = [await cloud.createAccount(), await cloud.createAccount({ email: 'tomas@example.com' })]
  const namesOf = async (account: typeof mara) =>
    ((await cloud.call(account, 'GET', '/meeting-templates')).body as TemplatesReply).templates?.map(({ name }) => name)
  // A new account has only the built-in templates. Their names are read rather than written out,
  // so the test does not depend on which there are.
  const builtIn = (await namesOf(mara)) ?? []

  const { template } = (await cloud.call(mara, 'POST', '/meeting-templates', FIELDS)).body as TemplateReply
  expect(template).toMatchObject({ ...FIELDS, is_builtin: false })
  const path = `/meeting-templates/${template.id}`
  await cloud.call(mara, 'PUT', path, { ...FIELDS, name: 'Weekly' })
  expect((await cloud.call(mara, 'POST', '/meeting-templates/builtin-stand-up/clone')).body).toMatchObject({
    template: { is_builtin: false, sections_json: { length: 3 } },
  })

  // The order matters: the expected statuses below are matched by position.
  const refused = await Promise.all([
    cloud.call(tomas, 'PUT', path, FIELDS),
    cloud.call(tomas, 'POST', `${path}/clone`),
    cloud.call(mara, 'PUT', '/meeting-templates/builtin-stand-up', FIELDS),
    cloud.call(mara, 'PUT', path, { ...FIELDS, sections_json: 'none' }),
  ])
  expect(refused.map(({ status }) => status)).toEqual([404, 404, 404, 400])
  // Newest first, so the clone leads. The renamed template keeps its place, since a change does
  // not move it.
  expect(await namesOf(mara)).toEqual(['Stand-up (copy)', 'Weekly', ...builtIn])
  expect(await namesOf(tomas)).toEqual(builtIn)
})
