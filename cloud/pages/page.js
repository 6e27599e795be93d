// Conveniences only: every page also works without this script.

for (const button of document.querySelectorAll('[data-reveals]')) {
  const input = document.getElementById(button.dataset.reveals)
  button.hidden = false
  button.addEventListener('click', () => {
    const isRevealing = input.type === 'password'
    input.type = isRevealing ? 'text' : 'password'
    button.setAttribute('aria-pressed', String(isRevealing))
  })
}

// A second click would replace the first one's reply with a refusal, such as that of a link already used.
for (const form of document.forms) {
  form.addEventListener('submit', (event) => {
    if (form.ariaBusy) event.preventDefault()
    form.ariaBusy = 'true'
  })
  window.addEventListener('pageshow', () => form.removeAttribute('aria-busy'))
}

document.querySelector('form[data-submits-itself]')?.submit()
