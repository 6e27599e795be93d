/**
 * Lets a person walk through folders and settle on a file or a folder. `draw` comes first, as it
 * sets the mode and the suggested name that `browse` relies on. Each `browse` then lists one
 * folder and returns a promise for one act: open, choose or cancel. Opening only reports a name,
 * so the list stays as it is until `browse` is called again.
 */
const list = document.getElementById('entries')
const nameField = document.getElementById('name')
/**
 * Holds an act that comes before `browse` is called. Once it is resolved, further acts are dropped
 * until `browse` replaces it.
 */
let nextAct = Promise.withResolvers()
let suggestedName = ''
let picksFolder = false

export function draw({ kind, title, name, words }) {
  picksFolder = kind === 'folder'
  Object.assign(document.querySelector('.main'), { textContent: words.choose, disabled: false })
  document.getElementById('cancel').textContent = words.cancel
  document.getElementById('name-label').textContent = words.fileName
  Object.assign(document.getElementById('up'), { ariaLabel: words.goUp, title: words.goUp })
  document.title = document.getElementById('title').textContent = title
  nameField.disabled = false
  nameField.value = suggestedName = name
  nameField.focus()
  // Selects the name without its extension: `notes.txt` gives 0 to 5, but `.env` gives 0 to 0,
  // which selects nothing.
  nameField.setSelectionRange(0, name.includes('.') ? name.lastIndexOf('.') : name.length)
}

/** Shows a folder and returns what the person does next. */
export function browse({ folder, isTop, entries, problem }) {
  const shownFolder = document.getElementById('folder')
  // False while no folder is shown yet or when the same one is shown again, so a typed name
  // survives a repeat.
  const hasMoved = ![folder, ''].includes(shownFolder.textContent)
  if (hasMoved && (picksFolder || document.activeElement === nameField)) nameField.value = suggestedName
  shownFolder.textContent = folder
  document.getElementById('up').disabled = isTop
  Object.assign(document.getElementById('problem'), { hidden: !problem, textContent: problem })
  list.replaceChildren()
  for (const { name, isFolder } of entries) {
    list.add(Object.assign(new Option(name, name), { className: isFolder ? 'folder' : '' }))
  }
  // What was done while the folder was being read is the answer already.
  return nextAct.promise.finally(() => {
    nextAct = Promise.withResolvers()
  })
}

function act(kind, name) {
  nextAct.resolve({ kind, name })
}

function openSelected() {
  const [entry] = list.selectedOptions
  // A listed entry goes out as `./notes.txt`, typed text without that prefix.
  if (entry) act(entry.className === 'folder' ? 'open' : 'choose', `./${entry.value}`)
}

list.ondblclick = openSelected
list.onchange = () => {
  // When a file is wanted, selecting a folder leaves the name alone.
  if (picksFolder || list.selectedOptions[0]?.className === '') nameField.value = list.value
}
list.onkeydown = ({ key }) => {
  if (key === 'Enter') openSelected()
  else if (key === 'Backspace') act('open', '..')
}
document.getElementById('up').onclick = () => act('open', '..')
document.getElementById('cancel').onclick = () => act('cancel')
document.querySelector('form').onsubmit = (event) => {
  event.preventDefault()
  // Without a name, the folder that is shown is the choice.
  if (picksFolder || nameField.value.trim()) act('choose', nameField.value.trim())
  else nameField.focus()
}
addEventListener('keydown', ({ key }) => {
  if (key === 'Escape') act('cancel')
})
