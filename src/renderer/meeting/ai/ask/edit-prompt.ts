const EDIT_VERB =
  /^(please,? )?(make|rewrite|rephrase|reword|shorten|condense|tighten|simplify|expand|reformat|reorder|translate|fix|remove|delete|rename|replace)\b/i
const NAMES_THE_NOTES = /\b(the|my|these) notes\b|\b(section|heading)s?\b/i
const POINTS_AT_SOMETHING = /^(please,? )?\w+ (this|these|it|them)\b(?! (meeting|call|conversation))/i
/** "Make a list from my notes" wants something new. */
const MAKES_SOMETHING_NEW = /^(please,? )?make (me |us )?(an?|some) /i

/**
 * Knows English only. In doubt it is a question: an answer costs less than notes that were replaced unasked.
 * After an answer, such as the draft of an e-mail, "Make it shorter" means that answer.
 */
export function isEditRequest(text: string, followsAnswer = false): boolean {
  const meansNotes = NAMES_THE_NOTES.test(text) || (!followsAnswer && POINTS_AT_SOMETHING.test(text))
  return EDIT_VERB.test(text) && meansNotes && !MAKES_SOMETHING_NEW.test(text) && !text.endsWith('?')
}

export function buildEditPrompt(instruction: string, currentNotes: string): string {
  return `You are editing meeting notes according to a user instruction. Return only the modified notes in Markdown, with no explanation, no preamble and no introductory sentence about updated notes.

## Current Notes
${currentNotes}

## User Instruction
${instruction}

## Output
Return the full modified notes in Markdown. Preserve every <!--ai-start--> and <!--ai-end--> marker exactly, in its place. Change only what the user asked for and keep everything else identical.`
}
