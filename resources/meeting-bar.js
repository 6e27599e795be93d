/** Draws the bar. Names come from strangers' invitations, so everything goes in as text. Resolves once the fonts are there. */
export async function draw({ title, detail, collectionColor, accept, dismiss, palette, direction }) {
  const root = document.documentElement
  root.dir = direction
  for (const [name, colour] of Object.entries(palette)) root.style.setProperty(`--${name}`, colour)
  for (const [id, text] of Object.entries({ title, detail, accept })) document.getElementById(id).textContent = text
  const close = document.getElementById('dismiss')
  close.ariaLabel = dismiss
  close.title = dismiss
  if (collectionColor) {
    root.style.setProperty('--collection', collectionColor)
    document.getElementById('detail').classList.add('filed')
  }
  await document.fonts.load('1em Onest')
}

/** The button that is pressed first. */
export function answer() {
  return new Promise((resolve) => {
    for (const id of ['accept', 'dismiss']) document.getElementById(id).onclick = () => resolve(id)
  })
}
