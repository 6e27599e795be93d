import { blueprints } from '@bridge/namespaces/blueprints'
import type { MeetingTemplate } from '@shared/cloud/templates'
import { deferred } from '@shared/deferred'
import { fakeCloud, json, storeSession, unreachable } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render, renderHook } from '@test/pages/render'
import { ClipboardList, Code, Rocket, Sunrise } from 'lucide-react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { groupByCategory } from './group-by-category'
import { getTemplateIcon } from './icons'
import { TemplatePicker } from './TemplatePicker'
import { useCachedTemplate } from './use-blueprints'

const LIST = 'GET /meeting-templates'
const button = (name: string) => page.getByRole('button', { name, exact: true })

function template(name: string, is_builtin = true): MeetingTemplate {
  const fields = { name, emoji: null, category: 'team', meeting_context: '', sections_json: [] }
  return { ...fields, id: name, user_id: null, is_builtin, is_public: false, usage_count: 0 }
}

async function openPicker(cached: MeetingTemplate[] = []) {
  await storeSession()
  fakeDesktop.handle(blueprints.getCached, () => cached.map((each) => ({ ...each, cached_at: 0, updated_at: 0 })))
  fakeDesktop.handle(blueprints.updateCache, () => {})
  const onSelect = vi.fn()
  render(<TemplatePicker selected={null} onSelect={onSelect} />)
  await button('Template').click()
  return onSelect
}

test("the cached list shows first, then the service's, and a favourite leads the next time", async () => {
  const cloud = fakeCloud()
  const templates = [template('Review'), template('Retro')]
  const list = deferred<Response>()
  cloud.answer(LIST, () => list.promise)
  const onSelect = await openPicker([template('Old')])
  await expect.element(button('Old')).toBeVisible()
  const known = renderHook(() => useCachedTemplate('Retro')).result
  expect(known.current).toBeNull()
  list.resolve(Response.json({ templates }))
  await button('Favourite: Retro').click()
  expect(known.current).toEqual(templates[1])
  expect(fakeDesktop.callsOf(blueprints.updateCache)).toEqual([[templates]])

  await userEvent.keyboard('{Escape}')
  await expect.element(button('Template')).toHaveFocus()
  await userEvent.keyboard('{Enter}{ArrowDown}{Enter}')
  expect(onSelect).toHaveBeenCalledExactlyOnceWith(templates[1])
  expect(cloud.requestsOf(LIST)).toHaveLength(1)
})

test('without cache and network the picker says so, and tries again', async () => {
  fakeCloud().answer(LIST, unreachable, json({ templates: [template('Review')] }))
  await openPicker()
  await expect.element(page.getByRole('alert')).toHaveTextContent('could not be loaded')
  await button('Try again').click()
  await expect.element(button('Review')).toBeVisible()
})

test('a new template gets its defaults, and the form outlasts a failed save', async () => {
  const cloud = fakeCloud()
  const created = template('Untitled template', false)
  cloud.answer(LIST, json({ templates: [template('Review')] }), json({ templates: [template('Review'), created] }))
  cloud.answer('POST /meeting-templates', unreachable, json({ template: created }))
  const onSelect = await openPicker()
  await button('Browse and edit').click()
  await button('New template').click()
  await button('Add a section').click()
  await userEvent.keyboard('Risks{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('not saved')
  await button('Save').click()
  await button('Use this template').click()

  expect(onSelect).toHaveBeenCalledExactlyOnceWith(created)
  expect(await cloud.requestsOf('POST').at(-1)?.json()).toEqual({
    name: 'Untitled template',
    emoji: '',
    category: 'general',
    meeting_context: '',
    sections_json: [{ heading: 'Risks', description: '' }],
  })
})

test('a copy opens for editing, and is saved under its own id', async () => {
  const cloud = fakeCloud()
  cloud.answer(LIST, json({ templates: [template('Review')] }))
  cloud.answer('POST /meeting-templates/Review/clone', json({ template: template('Copy', false) }))
  cloud.answer('PUT /meeting-templates/Copy', json({}))
  await openPicker()
  await button('Browse and edit').click()
  await button('Make a copy').click()
  await page.getByLabelText('Name').fill('Mine')
  await button('Save').click()
  await expect.element(button('Use this template')).toBeVisible()
  expect(await cloud.requestsOf('PUT')[0]?.json()).toMatchObject({ name: 'Mine' })
})

test('what was typed in a form stays until it is cancelled', async () => {
  const cloud = fakeCloud()
  cloud.answer(LIST, json({ templates: [template('Review')] }))
  await openPicker()
  await button('Browse and edit').click()
  await button('New template').click()
  await userEvent.keyboard('Risks')
  await button('Remove section 1').click()
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Use this template')).toBeVisible()

  await button('New template').click()
  await expect.element(page.getByLabelText('Name')).toHaveValue('Risks')
  await expect.element(button('Remove section 1')).not.toBeInTheDocument()
  await button('Cancel').click()
  await button('New template').click()
  await expect.element(page.getByLabelText('Name')).toHaveValue('')
  await expect.element(button('Remove section 1')).toBeVisible()
})

test('a slow copy or save leaves the form alone that was opened meanwhile', async () => {
  const cloud = fakeCloud()
  const [copying, saving] = [deferred<Response>(), deferred<Response>()]
  cloud.answer(LIST, json({ templates: [template('Review')] }))
  cloud.answer('POST /meeting-templates/Review/clone', () => copying.promise)
  cloud.answer('POST /meeting-templates', () => saving.promise)
  await openPicker()
  await button('Browse and edit').click()
  await button('Make a copy').click()
  await button('New template').click()
  copying.resolve(Response.json({ template: template('Copy', false) }))
  await expect.poll(() => cloud.requestsOf(LIST)).toHaveLength(2)
  await button('Save').click()
  await expect.poll(() => cloud.requestsOf('POST')).toHaveLength(2)

  await button('Cancel').click()
  await button('New template').click()
  await page.getByLabelText('Name').fill('Mine')
  saving.resolve(Response.json({ template: template('Saved', false) }))
  await expect.poll(() => cloud.requestsOf(LIST)).toHaveLength(3)
  await button('Save').click()
  await expect.poll(() => cloud.requestsOf('POST')).toHaveLength(3)
  expect(await cloud.requestsOf('POST').at(-1)?.json()).toMatchObject({ name: 'Mine' })
})

test.each([
  ['Daily standup', 'engineering', 'Rocket', Rocket],
  ['Daily standup', 'engineering', '🚀', Sunrise],
  ['Planning', 'Engineering', null, Code],
  ['constructor', 'toString', 'valueOf', ClipboardList],
])('the icon of %s in %s with %s', (name, category, emoji, icon) => {
  expect(getTemplateIcon(name, category, emoji)).toBe(icon)
})

test('templates stand in the order of their categories, and those of an unknown one at the end', () => {
  const templates = ['x', 'people', 'team', 'x'].map((category, id) => ({ ...template(`${id}`), category }))
  const groups = groupByCategory(templates).map(({ category, templates }) => [
    category,
    ...templates.map(({ id }) => id),
  ])
  expect(groups).toEqual([
    ['team', '2'],
    ['people', '1'],
    ['x', '0', '3'],
  ])
})
