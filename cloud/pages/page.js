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

// Records into the file field of the form, for whoever has no recording at hand.
for (const field of document.querySelectorAll('[data-recorder]')) {
  if (!navigator.mediaDevices || !globalThis.MediaRecorder) break
  const [button, time, player, input] = ['button', 'output', 'audio', 'input'].map((tag) => field.querySelector(tag))
  const longestSeconds = 60
  let recorder

  const show = (word) => {
    button.textContent = button.dataset[word]
  }
  const start = async () => {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true })
    const chunks = []
    recorder = new MediaRecorder(stream)
    recorder.ondataavailable = ({ data }) => chunks.push(data)
    const startedAt = Date.now()
    const timer = setInterval(() => {
      const seconds = Math.floor((Date.now() - startedAt) / 1000)
      time.textContent = `0:${String(seconds).padStart(2, '0')}`
      if (seconds >= longestSeconds) recorder.stop()
    }, 200)
    recorder.onstop = () => {
      clearInterval(timer)
      for (const track of stream.getTracks()) track.stop()
      const file = new File(chunks, 'voice-sample.webm', { type: recorder.mimeType })
      const files = new DataTransfer()
      files.items.add(file)
      input.files = files.files
      player.src = URL.createObjectURL(file)
      player.hidden = false
      show('again')
    }
    recorder.start()
    player.hidden = true
    show('stop')
  }
  button.addEventListener('click', () => {
    if (recorder?.state === 'recording') recorder.stop()
    // Without a microphone, the file field is left.
    else start().catch(() => field.removeAttribute('data-recorder'))
  })
}
