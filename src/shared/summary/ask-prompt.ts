/** How a question about a transcript is laid out for the model, on this computer and in the service. */
export function askPrompt(transcript: string, question: string): string {
  return `--- TRANSCRIPT ---\n${transcript}\n\n--- QUESTION ---\n${question}\n\n--- ANSWER ---\n`
}
