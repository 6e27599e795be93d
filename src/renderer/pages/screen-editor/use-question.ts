import { useState } from 'react'

/** A question that code can wait for, while a dialog asks it. */
export interface Question {
  isOpen: boolean
  ask(): Promise<boolean>
  answer(isYes: boolean): void
}

export function useQuestion(): Question {
  const [resolve, setResolve] = useState<((isYes: boolean) => void) | null>(null)
  return {
    isOpen: resolve !== null,
    ask: () => new Promise((onAnswer) => setResolve(() => onAnswer)),
    answer(isYes) {
      resolve?.(isYes)
      setResolve(null)
    },
  }
}
