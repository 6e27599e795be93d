/** The globals of the audio thread, which TypeScript's DOM types lack. Only for code that runs there. */
export const audioThread = globalThis as unknown as {
  AudioWorkletProcessor: new () => { port: MessagePort }
  registerProcessor(name: string, processor: unknown): void
  currentFrame: number
  sampleRate: number
}
