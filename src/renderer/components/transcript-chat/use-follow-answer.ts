import { type RefObject, useEffect, useRef } from 'react'

/**
 * Follows a growing answer until the last question, which gets the reference, has reached the top: an answer is read from
 * its beginning. Somebody who scrolls meanwhile is left alone.
 */
export function useFollowAnswer(questions: number, answer: string | undefined): RefObject<HTMLDivElement | null> {
  const question = useRef<HTMLDivElement>(null)
  const followed = useRef({ questions: 0, top: 0 })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the answer is what grows
  useEffect(() => {
    const topOf = () => question.current?.getBoundingClientRect().top ?? 0
    const isNew = followed.current.questions !== questions
    if (!isNew && Math.abs(topOf() - followed.current.top) > 1) return
    question.current?.scrollIntoView({ block: 'start' })
    followed.current = { questions, top: topOf() }
  }, [questions, answer])
  return question
}
