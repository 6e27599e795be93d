export const SPACE_BELOW_TOASTS = '--toasts-above'

/** For the `ref` of a bar at the page's foot, which the toasts would cover. */
export function keepToastsAbove(bar: HTMLElement | null): (() => void) | undefined {
  if (!bar) return
  const { style } = document.documentElement
  const observer = new ResizeObserver(() => {
    style.setProperty(SPACE_BELOW_TOASTS, `${Math.max(0, innerHeight - bar.getBoundingClientRect().top)}px`)
  })
  observer.observe(bar)
  return () => {
    observer.disconnect()
    style.removeProperty(SPACE_BELOW_TOASTS)
  }
}
