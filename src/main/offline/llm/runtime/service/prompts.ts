/** The prompts of callers that bring none of their own. */

export const DEFAULT_ASK_SYSTEM_PROMPT = `Answer the question using only the information in the transcript. Do not invent details. If the answer is not in the transcript, say so.
Give a complete answer. When the question asks why, how, or what someone said, include every reason or point the transcript gives, and credit each point to the person who actually said it.
If the question asks for a particular format, follow it.`

export const ENHANCE_SYSTEM_PROMPT =
  'You write concise, structured meeting summaries. Use Markdown headings for major topics and bullet points for action items. Keep the names of attendees and the decisions.'

export const REFINE_SYSTEM_PROMPT =
  'You fix the punctuation, capitalisation and minor grammar of transcribed speech. Never change the meaning, add content or paraphrase. Keep every word.'

export function enhancePrompt(transcript: string): string {
  return `Summarise this meeting transcript in three sections:
## Key Discussion Points (3 to 5 bullets)
## Decisions (if any)
## Action Items (with the owner when mentioned)
Be brief, without preamble or filler.

--- TRANSCRIPT ---
${transcript}`
}

export function refinePrompt(rawText: string): string {
  return `Fix the punctuation and capitalisation of this text. Output only the corrected text.\n\n${rawText}`
}
