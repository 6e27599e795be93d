/** Small clean-ups of a model's answer. */

/** Also removes a thought that was cut off, with everything after it. */
export function withoutThoughts(answer: string): string {
  return answer.replace(/<think>[\s\S]*?(?:<\/think>|$)/gi, '')
}

export function withoutCodeFence(answer: string): string {
  return answer
    .trim()
    .replace(/^```(?:markdown|md)?[ \t]*\n/i, '')
    .replace(/\n?```$/, '')
}

/** Only quotes around the whole text: `"Atlas" ships in May` keeps its own. */
export function unquote(text: string): string {
  const trimmed = text.trim()
  const inner = /^["“„«`]([^"“”„«»`]*)["”“»`]$/.exec(trimmed) ?? /^['‘](.*)['’]$/.exec(trimmed)
  return inner?.[1]?.trim() ?? trimmed
}

export function collapseSpaces(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}
