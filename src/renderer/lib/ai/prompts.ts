/** The person's saved prompts. They live in the account; the main process has a copy for the time without it. */

import { desktop, isUnserved, logFailure } from '@renderer/lib/desktop'
import { getEffectiveUiLanguage, type MessageKey, type Translator } from '@renderer/lib/i18n'
import { queryClient } from '@renderer/lib/query-client'
import { triggerDownload } from '@renderer/lib/trigger-download'
import {
  type ImportMode,
  PROMPT_CATEGORIES,
  type Prompt,
  type PromptCategory,
  type PromptCreateInput,
  type PromptExportItem,
} from '@shared/cloud/prompts'
import { constructPromptFromTemplate } from '@shared/text/prompt-template'
import { MINUTE } from '@shared/time/durations'
import { useMutation, useQuery } from '@tanstack/react-query'
import {
  createPrompt,
  deletePrompt,
  exportPrompts,
  importPrompts,
  recordPromptUsage,
  requestPrompts,
  seedStarterPrompts,
  togglePromptFavorite,
  updatePrompt,
} from './prompt-requests'
import type { promptCategoryWords } from './words'

/**
 * How old the main process's copy may be and still be served without asking the account.
 * `staleTime` in `usePrompts` is separate: it decides when the query may run again.
 */
const CACHE_TTL_MS = 5 * MINUTE

const PROMPTS_KEY = ['prompts']

/** Set by a refresh that failed after a change: until one succeeds, the copy here is older than the account. */
let isCopyBehind = false

export function usePrompts({ enabled = true } = {}) {
  return useQuery({ enabled, queryKey: PROMPTS_KEY, queryFn: fetchPromptsCacheFirst, staleTime: MINUTE })
}

/**
 * A filled copy aged four minutes is returned without a request; at six minutes, or while
 * `isCopyBehind` is set, the account is asked. If that fails, the old copy serves after all. This
 * rejects only when the request fails and there is no copy.
 */
export async function fetchPromptsCacheFirst(): Promise<Prompt[]> {
  const { prompts: kept, ageMs } = await readCopy()
  // An empty copy never counts as an answer, however young, because `readCopy` also gives an empty
  // list when it could not read.
  if (kept.length > 0 && ageMs < CACHE_TTL_MS && !isCopyBehind) return kept
  try {
    const prompts = await requestPrompts()
    // Not awaited, as the list is already at hand. `refreshCopy` catches its own failures, so no
    // rejection is left unhandled.
    void refreshCopy('[usePrompts] background trigger-sync failed:')
    return prompts
  } catch (error) {
    // Passing the error on lets the query show a failure; an empty list would look like an account
    // without prompts.
    if (kept.length === 0) throw error
    console.warn('[usePrompts] cloud fetch failed, serving stale cache:', error)
    return kept
  }
}

export const useCreatePrompt = () =>
  usePromptChange('[useCreatePrompt] Failed to create prompt:', (prompt: PromptCreateInput) => createPrompt(prompt))

/**
 * The id is split off so that it goes into the address and not among the changed fields.
 */
export const useUpdatePrompt = () =>
  usePromptChange(
    '[useUpdatePrompt] Failed to update prompt:',
    ({ id, ...changes }: { id: string } & Partial<PromptCreateInput>) => updatePrompt(id, changes),
  )

export const useDeletePrompt = () => usePromptChange('[useDeletePrompt] Failed to delete prompt:', deletePrompt)

/**
 * A use counts as a change like the others, so the copy and the lists are refreshed and
 * `listPrompts` can sort by the new count.
 */
const useRecordPromptUsage = () => usePromptChange('[useRecordPromptUsage] Failed to record usage:', recordPromptUsage)

export const useTogglePromptFavorite = () =>
  usePromptChange('[useTogglePromptFavorite] Failed to toggle favorite:', togglePromptFavorite)

export const useSeedStarterPrompts = () =>
  usePromptChange('[useSeedStarterPrompts] Failed to seed prompts:', () => seedStarterPrompts())

export const useImportPrompts = () =>
  usePromptChange(
    '[useImportPrompts] Failed to import prompts:',
    ({ prompts, mode }: { prompts: PromptExportItem[]; mode: ImportMode }) => importPrompts(prompts, mode),
  )

/** Gives the message that "/name words" stands for, and null for any other text. */
export function useExpandPrompt(text: string): () => string | null {
  // Ordinary text loads no prompts. Until the list has arrived it is empty, and a command gives
  // null.
  const { data: prompts = [] } = usePrompts({ enabled: text.startsWith('/') })
  const { mutate: recordUsage } = useRecordPromptUsage()
  return () => {
    // Japanese and Chinese input methods write a wide space.
    const [command = '', ...words] = text
      .trim()
      .replace(/^(\/\S+)\u3000/, '$1 ')
      .split(' ')
    // Only what was typed is lowercased, so stored names are expected in lower case. `/Recap last
    // week` finds `recap` and puts `last week` into its template.
    const prompt = prompts.find(({ name }) => `/${name}` === command.toLowerCase())
    if (!prompt) return null
    // `mutate` does not wait, so a failed count is logged without holding the message back.
    recordUsage(prompt.id)
    return constructPromptFromTemplate(prompt, words.join(' '))
  }
}

/** Saves the account's prompts as a file. */
export function useExportPrompts() {
  return useMutation({
    async mutationFn() {
      const data = await exportPrompts()
      const file = new Blob([JSON.stringify(data, null, 2)], { type: 'application/json' })
      // The first ten characters of the ISO time are the date in UTC, which near midnight can
      // differ from the local day.
      triggerDownload(file, `quorvel-prompts-${new Date().toISOString().slice(0, 10)}.json`)
      return data
    },
    onError: logFailure('[useExportPrompts] Failed to export prompts:'),
  })
}

/** The prompts that fit the search, the starred and the most used first. */
export function listPrompts(
  prompts: readonly Prompt[],
  query: string,
  onlyFavorites: boolean,
  categoryName: (category: string) => string = (category) => category,
): Prompt[] {
  // An empty search is contained in every text, so it lets all prompts through.
  const wanted = query.trim().toLocaleLowerCase()
  const textsOf = ({ name, displayName, description, tags, category }: Prompt) => {
    // A category is searched both as stored and as shown, so a translated name finds it too.
    return [name, displayName, description, ...tags, category, category && categoryName(category)]
  }
  // `filter` makes a new array, so the sort leaves the caller's list as it was. A starred prompt
  // with 0 uses precedes an unstarred one with 40; equal counts are settled by the shown name in
  // the order of the interface language.
  return prompts
    .filter(({ isFavorite }) => isFavorite || !onlyFavorites)
    .filter((prompt) => textsOf(prompt).some((text) => text?.toLocaleLowerCase().includes(wanted)))
    .sort(
      (a, b) =>
        Number(b.isFavorite) - Number(a.isFavorite) ||
        b.usageCount - a.usageCount ||
        (a.displayName || a.name).localeCompare(b.displayName || b.name, getEffectiveUiLanguage()),
    )
}

/** The name of a category, or what is stored for one that is not ours. */
export function promptCategoryLabel(category: string, t: Translator<typeof promptCategoryWords>['t']): string {
  // `Writing` finds `writing` and is translated; a category outside the list comes back with its
  // own spelling.
  const known = PROMPT_CATEGORIES.find((each) => each === category.toLowerCase())
  return known ? t(CATEGORY_KEYS[known]) : category
}

/**
 * The `Record` type makes a new category fail to compile until it has a word here.
 */
const CATEGORY_KEYS: Record<PromptCategory, MessageKey<typeof promptCategoryWords>> = {
  analysis: 'promptCategoryAnalysis',
  writing: 'promptCategoryWriting',
  explanation: 'promptCategoryExplanation',
  transformation: 'promptCategoryTransformation',
  extraction: 'promptCategoryExtraction',
  strategy: 'promptCategoryStrategy',
  technical: 'promptCategoryTechnical',
  creative: 'promptCategoryCreative',
  research: 'promptCategoryResearch',
  review: 'promptCategoryReview',
  other: 'promptCategoryOther',
}

/** The copy here follows before the lists are read again, so that none of them shows the state before the change. */
function usePromptChange<Argument, Result>(failure: string, change: (argument: Argument) => Promise<Result>) {
  return useMutation({
    mutationFn: change,
    // The mutation stays pending until this promise settles, so callers that wait for it find the
    // lists already refreshed.
    async onSuccess() {
      // A failed refresh does not reject but sets `isCopyBehind`, which sends the refetch below to
      // the account. Without that flag, a copy younger than five minutes would bring back the
      // state before the change.
      await triggerCacheResync()
      await queryClient.invalidateQueries({ queryKey: PROMPTS_KEY })
    },
    onError: logFailure(failure),
  })
}

async function triggerCacheResync(): Promise<void> {
  // Only a refresh after a change may set the flag. The background one in `fetchPromptsCacheFirst`
  // can clear it, but its failure leaves the flag as it was.
  isCopyBehind = !(await refreshCopy('[usePrompts] refresh after a change failed:'))
}

async function refreshCopy(failure: string): Promise<boolean> {
  try {
    const reply = await desktop.promptCache.triggerSync()
    // A refusal in the reply is thrown so that it takes the same path as a call that failed: a
    // warning and false.
    if (!reply.ok) throw new Error(reply.error)
    isCopyBehind = false
    return true
  } catch (error) {
    // Without a copy there is none to be behind.
    if (isUnserved(error)) return true
    console.warn(failure, error)
    return false
  }
}

async function readCopy(): Promise<{ prompts: Prompt[]; ageMs: number }> {
  try {
    // Both answers are needed, as prompts without an age could not be judged; if either call
    // fails, the copy counts as absent.
    const [records, { ageMs }] = await Promise.all([
      desktop.promptCache.listCached(),
      desktop.promptCache.getCacheAge(),
    ])
    const missing = {
      description: null,
      category: null,
      role: null,
      context: null,
      outputFormat: null,
      constraints: null,
    }
    // The nulls come first, so whatever the record holds replaces them.
    return { prompts: records.map((record) => ({ ...missing, lastUsedAt: null, ...record })), ageMs }
  } catch (error) {
    if (!isUnserved(error)) console.warn('[usePrompts] cache read failed:', error)
    // The infinite age and the empty list both lead `fetchPromptsCacheFirst` to the account.
    return { prompts: [], ageMs: Number.POSITIVE_INFINITY }
  }
}
