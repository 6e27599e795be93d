/*
 * Serves a signed-in user's prompts over HTTP: listing, creating, changing, exporting, importing,
 * seeding and rewriting them with a language model. Each handler reads its input, works on the
 * store under the caller's user id, and answers with JSON. Names are what collisions are judged
 * by, so creating, renaming, importing and seeding all look a name up before they write. Handlers
 * that return a single prompt read it again from the store, which is also where an unknown id
 * turns into a 404.
 */
import { type UserEnv, userRouter } from '@cloud/areas/account/user-router'
import type { LanguageModel } from '@cloud/areas/ai/language-model'
import { readBody, text } from '@cloud/http/input'
import { notFound, Refusal } from '@cloud/http/refusal'
import {
  type ImportResult,
  PROMPT_NAME,
  PROMPT_NAME_MAX,
  type PromptExportData,
  type PromptReply,
  type PromptsReply,
  type PromptsSeeded,
  type PromptWizardReply,
} from '@shared/cloud/prompts'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { fillMainString } from '@shared/main-strings'
import { buildRawTemplate, parseRawTemplate } from '@shared/text/prompt-template'
import type { Context } from 'hono'
import * as z from 'zod'
import {
  findPromptByName,
  getPrompt,
  insertPrompt,
  listPrompts,
  type PromptChanges,
  recordPromptUse,
  updatePrompt,
} from './prompts'
import { STARTER_PROMPTS } from './starters'
import { deletePrompt } from './synced-prompts'
import { structurePrompt } from './wizard'

type PromptContext = Context<UserEnv>

/**
 * A longer list is refused as a whole by the schema; it is not cut to this length.
 */
const MOST_IMPORTED = 2000

/**
 * One shape for three uses: a new prompt, each entry of an import, and, with every field made
 * optional, a change. A limit altered here therefore alters what an exported file may hold when it
 * is imported again. `task` and `templateRaw` must be present in a new prompt, as they are not
 * optional.
 */
const prompt = {
  name: text(PROMPT_NAME_MAX, 1).regex(PROMPT_NAME, 'must be made of a-z, 0-9 and hyphens'),
  displayName: text(200, 1),
  description: text(2000).optional(),
  category: text(100).optional(),
  tags: z.array(text(100, 1)).max(50).optional(),
  isFavorite: z.boolean().optional(),
  role: text(50_000).optional(),
  context: text(50_000).optional(),
  task: text(50_000),
  outputFormat: text(50_000).optional(),
  constraints: text(50_000).optional(),
  templateRaw: text(200_000),
}

/** Paths with a fixed word come before those with an id. */
export function promptRoutes(model: LanguageModel) {
  return userRouter()
    .get('/prompts', (c) => {
      const { category, favorites, search } = c.req.query()
      // Only the exact word 'true' narrows the list to favorites; `favorites=1` lists everything.
      const filter = { category, search, onlyFavorites: favorites === 'true' }
      return c.json<PromptsReply>({ prompts: listPrompts(c.var.store, c.var.user.id, filter) })
    })

    .post('/prompts', async (c) => {
      const created = await readBody(c, prompt)
      refuseTakenName(c, created.name)
      return replyWith(c, insertPrompt(c.var.store, c.var.user.id, created))
    })

    .get('/prompts/export', (c) => {
      // An empty filter exports all that listPrompts gives for this user. Were the route with an
      // id registered first, this path would be read as a prompt with the id 'export'.
      const prompts = listPrompts(c.var.store, c.var.user.id, {})
      return c.json<PromptExportData>({ exportedAt: c.var.store.timeIn(0), prompts: prompts.map(toExportItem) })
    })

    .post('/prompts/import', async (c) => {
      const { prompts, mode } = await readBody(c, {
        prompts: z.array(z.object(prompt)).max(MOST_IMPORTED),
        mode: z.enum(['merge', 'replace']),
      })
      const { store, user } = c.var
      // The filter does the writing as well as the counting. With three prompts of which one name
      // is known, 'merge' gives imported 2, skipped 1, total 3, while 'replace' overwrites the
      // known one and gives imported 3, skipped 0.
      const imported = store.transaction(
        () =>
          prompts.filter((each) => {
            // Looked up inside the loop, so a name that occurs twice in the import meets its own
            // first entry: 'merge' keeps the first, 'replace' ends with the last and counts both.
            const known = findPromptByName(store, user.id, each.name)
            if (known && mode === 'merge') return false
            if (known) updatePrompt(store, user.id, known, each)
            else insertPrompt(store, user.id, each)
            return true
          }).length,
      )
      return c.json<ImportResult>({ imported, skipped: prompts.length - imported, total: prompts.length })
    })

    .post('/prompts/seed', (c) => {
      const { store, user } = c.var
      // Judged by name alone. A second call creates nothing, a prompt of the user's own with the
      // same name is left as it is, and a starter that was renamed is created again.
      const missing = STARTER_PROMPTS.filter(({ name }) => !findPromptByName(store, user.id, name))
      store.transaction(() => {
        for (const starter of missing) insertPrompt(store, user.id, { ...starter, isSystem: true })
      })
      return c.json<PromptsSeeded>({ created: missing.length })
    })

    .post('/prompts/wizard', async (c) => {
      const { prompt: rough, model: profile } = await readBody(c, {
        prompt: text(50_000, 1),
        model: text(100).optional(),
      })
      // Any profile other than 'thorough', or none, gets the quick answer. The signal of the
      // request is handed on, so the work can stop when the caller goes away. Nothing is stored
      // here.
      const request = { text: rough, isThorough: profile === 'thorough' }
      return c.json<PromptWizardReply>(await structurePrompt(model.of(c.var.user.id), request, c.req.raw.signal))
    })

    .get('/prompts/:id', (c) => replyWith(c, c.req.param('id')))

    .patch('/prompts/:id', async (c) => {
      const changes: PromptChanges = await readBody(c, z.object(prompt).partial().shape)
      const id = c.req.param('id')
      // The prompt's own id is passed along, so sending its present name again is no conflict.
      if (changes.name) refuseTakenName(c, changes.name, id)
      updatePrompt(c.var.store, c.var.user.id, id, changes)
      return replyWith(c, id)
    })

    .delete('/prompts/:id', (c) => {
      const id = c.req.param('id')
      // deletePrompt reports nothing back, so this lookup is what gives a 404 for an unknown id.
      requirePrompt(c, id)
      deletePrompt(c.var.store, c.var.user.id, id)
      return c.json({ success: true, id })
    })

    .post('/prompts/:id/use', (c) => {
      if (!recordPromptUse(c.var.store, c.var.user.id, c.req.param('id'))) throw notFound('Prompt')
      return c.json({ success: true })
    })

    .post('/prompts/:id/favorite', (c) => {
      const { id, isFavorite } = requirePrompt(c, c.req.param('id'))
      // Turns the stored value round instead of setting a given one, so a request that is sent
      // twice ends where it began.
      updatePrompt(c.var.store, c.var.user.id, id, { isFavorite: !isFavorite })
      return replyWith(c, id)
    })
}

function requirePrompt(c: PromptContext, id: string) {
  const found = getPrompt(c.var.store, c.var.user.id, id)
  if (!found) throw notFound('Prompt')
  return found
}

/**
 * Reads the prompt after the write, so the caller sees what is stored and not what was sent.
 */
function replyWith(c: PromptContext, id: string) {
  return c.json<PromptReply>({ prompt: requirePrompt(c, id) })
}

/**
 * Without `ownId` any holder of the name is a conflict; with it, only another prompt is. It must
 * run before the write, and no await may come between the two, or another request could take the
 * name.
 */
function refuseTakenName(c: PromptContext, name: string, ownId?: string): void {
  const taken = findPromptByName(c.var.store, c.var.user.id, name)
  if (taken && taken !== ownId)
    throw new Refusal(409, 'NAME_TAKEN', fillMainString(FAILURE_SENTENCES.promptNameTaken, { name }))
}

/** A prompt is written in parts or as one text. The half that is missing is made from the other, so it can be read back. */
function toExportItem(stored: PromptsReply['prompts'][number]): PromptExportData['prompts'][number] {
  const { name, displayName, tags, isFavorite, inputPlaceholder } = stored
  // The text is settled first because the task below may be taken from it. A prompt with an empty
  // task and the text 'Sum it up' gets the task found by parsing that text, or else the whole
  // text. Halves that hold only spaces count as missing.
  const templateRaw = stored.templateRaw.trim() || buildRawTemplate(stored, inputPlaceholder)
  return {
    name,
    displayName,
    description: stored.description ?? '',
    category: stored.category ?? '',
    tags,
    isFavorite,
    role: stored.role ?? '',
    context: stored.context ?? '',
    task: stored.task.trim() || parseRawTemplate(templateRaw).task || templateRaw,
    outputFormat: stored.outputFormat ?? '',
    constraints: stored.constraints ?? '',
    templateRaw,
  }
}
