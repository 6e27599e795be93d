/**
 * Fills a message box, reports the height it needs and gives back the index of the button that was
 * pressed. `draw` wires the buttons and Escape to one shared promise, which `answer` returns. That
 * promise settles once and the first choice wins, so a loaded page serves a single question.
 */
const SIGNS = {
  info: 'M12 16v-4M12 8h.01',
  question: 'M9.1 9a3 3 0 0 1 5.8 1c0 2-3 3-3 3M12 17h.01',
  warning: 'M12 8v4M12 16h.01',
  error: 'm15 9-6 6M9 9l6 6',
}

const chosen = Promise.withResolvers()

/** Returns the height that the box needs at this width, which its window may not have yet. */
export async function draw({ width, type, title, message, detail = '', buttons, defaultId, cancelId }) {
  const { body } = document
  document.title = title
  body.dataset.type = type
  for (const [id, text] of Object.entries({ title, message, detail })) document.getElementById(id).textContent = text
  document.getElementById('detail').hidden = !detail
  document.getElementById('sign').setAttribute('d', SIGNS[type])

  // `elements` keeps the caller's order, since `defaultId` and the resolved index count in it.
  // Only `ordered`, for display and keyboard steps, is rearranged.
  const elements = buttons.map((label, index) => createButton(label, index, index === defaultId))
  // The main action stands last.
  const ordered = elements.toSorted((a, b) => a.classList.contains('main') - b.classList.contains('main'))
  document.querySelector('.acts').append(...ordered)
  elements[defaultId]?.focus()
  addEventListener('keydown', (event) => {
    if (event.key === 'Escape') chosen.resolve(cancelId)
    else moveFocus(event, ordered)
  })

  body.style.height = 'auto'
  body.style.width = `${width}px`
  // Measured before the font has loaded, the text could wrap differently and the height be wrong.
  await document.fonts.load('1em Onest')
  const height = Math.ceil(body.getBoundingClientRect().height)
  body.style.height = ''
  body.style.width = ''
  return height
}

export function answer() {
  return chosen.promise
}

function createButton(label, index, isDefault) {
  const button = document.createElement('button')
  button.textContent = label
  button.classList.toggle('main', isDefault)
  button.onclick = () => chosen.resolve(index)
  return button
}

function moveFocus(event, buttons) {
  const onward = document.body.matches(':dir(rtl)') ? -1 : 1
  const step = { ArrowRight: onward, ArrowLeft: -onward, Tab: event.shiftKey ? -1 : 1 }[event.key]
  if (!step) return
  event.preventDefault()
  // `at` counts negatives from the end: with three buttons, a step back from the first gives -1,
  // the last, and a step on from the last gives 3 % 3 = 0.
  buttons.at((buttons.indexOf(document.activeElement) + step) % buttons.length).focus()
}
