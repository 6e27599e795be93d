const SIDEBAR_HOVER_PAUSED_ATTRIBUTE = 'data-hover-paused'

/** A menu that closes leaves the pointer on a line nobody aimed at. That line stays dark until the pointer moves. */
export function pauseSidebarHover(): void {
  const sidebar = document.querySelector('[data-flow-sidebar]')
  if (!sidebar || sidebar.hasAttribute(SIDEBAR_HOVER_PAUSED_ATTRIBUTE)) return
  sidebar.setAttribute(SIDEBAR_HOVER_PAUSED_ATTRIBUTE, '')
  window.addEventListener('pointermove', () => sidebar.removeAttribute(SIDEBAR_HOVER_PAUSED_ATTRIBUTE), {
    once: true,
  })
}
