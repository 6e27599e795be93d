import { getT } from '@renderer/lib/i18n'
import { useDraft } from '@renderer/lib/session/drafts'
import { isEmail } from '@shared/text/email'
import { useState } from 'react'
import { shareWords } from './words'

export type Addresses = ReturnType<typeof useAddresses>

const NONE = { chips: [] as string[], typed: '' }

/** The addresses of an invitation that is being written: those collected, and the one being typed. */
export function useAddresses(transcriptId: string) {
  const { draft, change, drop } = useDraft(`share ${transcriptId}`, NONE)
  const { chips, typed } = draft
  const [error, setError] = useState<string | null>(null)

  function collect(): string[] | null {
    const email = typed.trim().toLowerCase()
    if (email && !isEmail(email)) return refuse('shareModalInvalidEmail')
    const emails = email && !chips.includes(email) ? [...chips, email] : chips
    return emails.length > 0 ? emails : refuse('shareModalEnterAtLeastOneEmail')
  }

  function refuse(reason: 'shareModalInvalidEmail' | 'shareModalEnterAtLeastOneEmail'): null {
    setError(getT(shareWords).t(reason))
    return null
  }

  return {
    chips,
    typed,
    error,
    setError,
    /** What is to be sent; null, with the reason in `error`, when there is nothing or it is not valid. */
    collect,
    /** Of a pasted list, as from a mail program, each address is collected. What only looks like one is left to mend. */
    type(text: string) {
      const parts = text.toLowerCase().split(/[\s,;<>"]+/)
      const emails = parts.filter(isEmail)
      const isList = emails.length > 0 && parts.length > 1
      const rest = parts.filter((part) => part.includes('@') && !isEmail(part)).join(' ')
      change(isList ? { chips: [...new Set([...chips, ...emails])], typed: rest } : { typed: text })
      setError(null)
    },
    add(text: string) {
      const email = text.trim().toLowerCase()
      if (!isEmail(email)) return void refuse('shareModalInvalidEmail')
      change({ chips: chips.includes(email) ? chips : [...chips, email], typed: '' })
      setError(null)
    },
    remove(email: string) {
      change({ chips: chips.filter((chip) => chip !== email) })
    },
    clear() {
      drop()
      setError(null)
    },
  }
}
