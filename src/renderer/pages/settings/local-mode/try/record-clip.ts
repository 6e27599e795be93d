const CHUNK_MS = 250

/** Records the microphone until `signal` aborts or the device ends. The microphone is closed however it ends. */
export async function recordClip(signal: AbortSignal, onStart: () => void): Promise<Blob> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true })
  try {
    signal.throwIfAborted()
    const recorder = new MediaRecorder(stream, { mimeType: 'audio/webm;codecs=opus' })
    const chunks: Blob[] = []
    recorder.ondataavailable = ({ data }) => chunks.push(data)
    const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve))
    recorder.start(CHUNK_MS)
    signal.addEventListener('abort', () => recorder.stop())
    onStart()
    await stopped
    return new Blob(chunks)
  } finally {
    for (const track of stream.getTracks()) track.stop()
  }
}
