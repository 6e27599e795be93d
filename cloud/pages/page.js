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

// Records into the form's file field. Whoever has no microphone, or refuses it, can still choose a recording.
for (const field of document.querySelectorAll('[data-recorder]')) {
  if (!navigator.mediaDevices || !globalThis.MediaRecorder) break
  const [controls, button, time, player, input] = ['.controls', 'button', 'output', 'audio', 'input'].map((part) =>
    field.querySelector(part),
  )
  const longestSeconds = 60
  let recorder
  controls.hidden = false
  input.hidden = true

  const record = async () => {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true })
    const chunks = []
    const startedAt = Date.now()
    recorder = new MediaRecorder(stream)
    recorder.addEventListener('dataavailable', ({ data }) => chunks.push(data))
    recorder.addEventListener('stop', () => {
      clearInterval(timer)
      for (const track of stream.getTracks()) track.stop()
      const file = new File(chunks, 'voice-sample.webm', { type: recorder.mimeType })
      const transfer = new DataTransfer()
      transfer.items.add(file)
      input.files = transfer.files
      player.src = URL.createObjectURL(file)
      player.hidden = false
      time.hidden = true
      button.textContent = button.dataset.again
    })
    const timer = setInterval(() => {
      const seconds = Math.floor((Date.now() - startedAt) / 1000)
      time.textContent = `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
      if (seconds >= longestSeconds) recorder.stop()
    }, 200)
    recorder.start()
    player.hidden = true
    time.hidden = false
    time.textContent = '0:00'
    button.textContent = button.dataset.stop
  }

  button.addEventListener('click', () => {
    if (recorder?.state === 'recording') recorder.stop()
    else
      record().catch(() => {
        controls.hidden = true
        input.hidden = false
        input.focus()
      })
  })
}
