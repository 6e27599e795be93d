import { statusOf } from '@renderer/lib/errors/friendly'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import {
  useCompanyActions,
  usePeopleMerge,
  usePeopleVisibility,
  useRenamePerson,
  useTidyDismissal,
} from '@renderer/lib/people/queries'
import type {
  CompanyChoice,
  PersonAlias,
  PersonCompany,
  PersonRef,
  PersonSummary,
  TidySuggestion,
} from '@shared/cloud/people'
import { peoplePageWords, peopleWords } from './words'

type Visibility = Pick<PersonSummary, 'hidden' | 'notPerson'>
type VisibilityOf = Visibility & Pick<PersonSummary, 'key'>

interface MergeOptions {
  alsoInTranscripts?: boolean
}

export type PeopleActions = ReturnType<typeof usePeopleActions>

interface Shown {
  /** Shows a person whose key may have changed. */
  select(key: string): void
  /** Whoever opens somebody else during a change stays there. */
  shown(): string | null
}

/**
 * Every change that the page offers. Each tells how it went, with Undo where there is one, and resolves with whether it
 * was made.
 */
export function usePeopleActions({ select, shown }: Shown) {
  const { t } = useT(peopleWords)
  const page = useT(peoplePageWords)
  const people = usePeopleMerge()
  const setVisibility = usePeopleVisibility()
  const rename = useRenamePerson()
  const company = useCompanyActions()
  const dismiss = useTidyDismissal()

  /** Runs a change. A failure is logged and shown. */
  async function attempt(what: string, change: () => Promise<unknown>, failure = t('mergeRefuseFailed')) {
    try {
      await change()
      return true
    } catch (error) {
      console.warn(`[People] ${what} failed:`, error)
      notify('error', failure)
      return false
    }
  }

  function notifyWithUndo(title: string, undo: () => Promise<unknown>, failure?: string) {
    const onClick = () => void attempt('undo', undo, failure)
    notify('success', title, { action: { label: t('undoAction'), onClick } })
  }

  async function doMerge(from: PersonRef, into: PersonRef, { alsoInTranscripts = false }: MergeOptions = {}) {
    const failure = page.t('v2SearchPeopleMergeFailed')
    const shownBefore = shown()
    return attempt('merge', mergeAndTell, failure)

    async function mergeAndTell() {
      const { alias, person, alreadyMerged } = await people.merge({ from: from.key, into: into.key })
      if (shown() === shownBefore) select(person.key)
      const renaming = alsoInTranscripts ? renameInTranscripts(person.key, into.name) : null
      if (alreadyMerged) return notify('success', page.t('v2SearchPeopleAlreadyMerged'))
      return notify('success', page.t('v2SearchPeopleMerged', { from: from.name, into: into.name }), {
        action: {
          label: page.t('v2SearchPeopleUndo'),
          // A rename that is still under way would give the person its name again.
          onClick: () => void Promise.resolve(renaming).then(() => doUnmerge(alias)),
        },
      })
    }
  }

  async function doUnmerge(alias: PersonAlias) {
    const unmerge = async () => {
      await people.undo(alias.key)
      notify('success', page.t('v2SearchPeopleUnmerged', { name: alias.name }))
    }
    return attempt('undo merge', unmerge, page.t('v2SearchPeopleUndoFailed'))
  }

  /** One after the other. What was merged before a failure stays merged, and can be undone. */
  async function doBulkMerge(picked: readonly PersonRef[], into: PersonRef, { alsoInTranscripts }: MergeOptions) {
    const aliases: PersonAlias[] = []
    const mergeAll = async () => {
      for (const { key } of picked.filter((person) => person.key !== into.key)) {
        const { alias, alreadyMerged } = await people.merge({ from: key, into: into.key })
        if (!alreadyMerged) aliases.push(alias)
      }
    }
    await attempt('bulk merge', mergeAll, page.t('v2SearchPeopleMergeFailed'))
    if (aliases.length === 0) return
    select(into.key)
    const renaming = alsoInTranscripts ? renameInTranscripts(into.key, into.name) : null
    const undo = async () => {
      await renaming
      for (const { key } of aliases) {
        // The renaming removes an alias that is the new name itself.
        await people.undo(key).catch((error) => {
          if (statusOf(error) !== 404) throw error
        })
      }
    }
    const title = t('bulkMergedToast', { count: aliases.length, name: into.name })
    notifyWithUndo(title, undo, page.t('v2SearchPeopleUndoFailed'))
  }

  /** The merge before it has told about itself already. */
  async function renameInTranscripts(key: string, name: string) {
    await attempt('merge rename in transcripts', async () => {
      const { personKey } = await rename({ key, name, alsoInTranscripts: true })
      if (personKey !== key && shown() === key) select(personKey)
    })
  }

  function doNotSame(from: PersonRef, into: PersonRef) {
    const pair = { key: from.key, other: into.key }
    return attempt('not-same', async () => {
      await people.notSame({ ...pair, refuse: true })
      const title = t('mergeRefusedToast', { from: from.name, into: into.name })
      notifyWithUndo(title, () => people.notSame({ ...pair, refuse: false }))
    })
  }

  function doVisibility(changed: readonly VisibilityOf[], state: Visibility) {
    return attempt('visibility change', async () => {
      await setVisibility({ keys: changed.map(({ key }) => key), ...state })
      const title = state.notPerson ? 'notPersonToast' : state.hidden ? 'hiddenToast' : 'shownToast'
      notifyWithUndo(t(title, { count: changed.length }), () => restoreVisibility(changed))
    })
  }

  /** To what each of them was before, in one change for those that were alike. */
  function restoreVisibility(before: readonly VisibilityOf[]) {
    const states: Visibility[] = [
      { hidden: false, notPerson: false },
      { hidden: true, notPerson: false },
      { hidden: true, notPerson: true },
    ]
    return Promise.all(
      states.map((state) => {
        const alike = before.filter(
          ({ hidden, notPerson }) => (hidden || notPerson) === state.hidden && notPerson === state.notPerson,
        )
        return alike.length > 0 ? setVisibility({ keys: alike.map(({ key }) => key), ...state }) : null
      }),
    )
  }

  function doRename({ key, name: before }: PersonRef, name: string, alsoInTranscripts: boolean) {
    const shownBefore = shown()
    return attempt('rename', async () => {
      const renamed = await rename({ key, name, alsoInTranscripts })
      if (renamed.personKey !== key && shown() === shownBefore) select(renamed.personKey)
      const title = t('renamedToast', { name: renamed.name })
      if (!alsoInTranscripts) {
        notifyWithUndo(title, () => rename({ key: renamed.personKey, name: before, alsoInTranscripts: false }))
      } else if (renamed.recordings > 0) {
        notify('success', t('renamedInTranscriptsToast', { name: renamed.name, count: renamed.recordings }))
      } else notify('success', title)
    })
  }

  function doTidyRename(key: string, name: string) {
    return attempt('tidy rename', async () => {
      await rename({ key, name, alsoInTranscripts: false })
      notifyWithUndo(t('renamedToast', { name }), () => rename({ key, name: null, alsoInTranscripts: false }))
    })
  }

  function doSetCompany(key: string, choice: CompanyChoice) {
    return attempt('company change', async () => {
      const { company: chosen } = await company.setForPerson({ key, company: choice })
      notify('success', chosen ? t('companySetToast', { company: chosen.name }) : t('companyClearedToast'))
    })
  }

  function doRenameCompany({ key, name: from }: PersonCompany, name: string) {
    return attempt('company rename', async () => {
      const { name: to } = await company.rename({ key, name })
      notifyWithUndo(t('companyRenamedToast', { from, to }), () => company.rename({ key, name: from }))
    })
  }

  function doDismiss({ kind, person, other }: TidySuggestion) {
    const dismissal = { kind, key: person.key, ...(other && { other: other.key }) }
    return attempt('dismissal', async () => {
      await dismiss({ ...dismissal, dismissed: true })
      notifyWithUndo(t('tidyDismissedToast'), () => dismiss({ ...dismissal, dismissed: false }))
    })
  }

  return {
    doMerge,
    doUnmerge,
    doBulkMerge,
    doNotSame,
    doVisibility,
    doRename,
    doTidyRename,
    doSetCompany,
    doRenameCompany,
    doDismiss,
  }
}
