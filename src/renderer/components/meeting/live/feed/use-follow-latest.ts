import { useEffect, useEffectEvent, useRef, useState } from 'react'

const NEAR_END_PX = 32

/** Keeps the newest words in sight, until the person scrolls up. The list stays still while `isHeld`, and under an edit. */
export function useFollowLatest(isHeld: boolean) {
  const scroller = useRef<HTMLElement>(null)
  const position = useRef({ top: 0, height: 0, follows: true })
  const [isFollowing, setIsFollowing] = useState(true)
  const [isScrolled, setIsScrolled] = useState(false)

  function scrollToLatest() {
    const element = scroller.current
    element?.scrollTo({ top: element.scrollHeight })
  }

  /** The list also grows and shrinks by itself: only the person's move upwards ends the following. */
  function onScroll() {
    if (!scroller.current) return
    const { scrollTop, scrollHeight, clientHeight } = scroller.current
    const isAtEnd = scrollHeight - scrollTop - clientHeight <= NEAR_END_PX
    const hasMovedUp = scrollTop < position.current.top && scrollHeight >= position.current.height
    const follows = isAtEnd || (position.current.follows && !hasMovedUp)
    position.current = { top: scrollTop, height: scrollHeight, follows }
    setIsFollowing(follows)
    setIsScrolled(scrollTop > 0)
  }

  const follow = useEffectEvent(() => {
    onScroll()
    const isEditing = scroller.current?.querySelector('input, textarea')
    if (position.current.follows && !isHeld && !isEditing) scrollToLatest()
  })

  useEffect(() => {
    if (!isHeld) follow()
  }, [isHeld])

  useEffect(() => {
    const element = scroller.current
    if (!element) return
    const observer = new ResizeObserver(() => follow())
    for (const watched of [element, ...element.children]) observer.observe(watched)
    return () => observer.disconnect()
  }, [])

  return { scroller, onScroll, isFollowing, isScrolled, scrollToLatest }
}
