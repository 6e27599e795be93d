import { create } from 'zustand'

/** Answers that are still being written for a recording that is open already: how to stop each, by its question's id. */
export const useLateAnswers = create<Record<string, (() => void) | undefined>>(() => ({}))
