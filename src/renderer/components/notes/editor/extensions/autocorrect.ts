import { Extension, InputRule } from '@tiptap/core'

/** Only what nobody types on purpose, in any language. Backspace takes a correction back. */
const CORRECTIONS: [pattern: RegExp, replacement: string][] = [
  [/(^|\s)-> $/, '$1→ '],
  [/(^|\s)<- $/, '$1← '],
  [/(^|\s)=> $/, '$1⇒ '],
  [/(\S) -- $/, '$1 – '],
  [/(^|\s)([Tt])eh([ ,.])$/, '$1$2he$3'],
  [/(^|\s)([Aa])dn([ ,.])$/, '$1$2nd$3'],
  [/(^|\s)([Rr])ecieve([ds]?[ ,.])$/, '$1$2eceive$3'],
  [/(^|\s)([Dd]o|[Dd]oes|[Dd]id|[Ii]s|[CcWw]ould|[Ss]hould)nt([ ,.])$/, "$1$2n't$3"],
]

function interpolate(replacement: string, match: RegExpMatchArray): string {
  return replacement.replace(/\$(\d)/g, (_reference, group) => match[group] ?? '')
}

/** "action-items" becomes "Action Items". Capitals stay: "OKRs". */
function titleCaseHeading(word: string): string {
  const parts = word.split(/[-_]+/).filter(Boolean)
  return parts.map((part) => part.charAt(0).toUpperCase() + part.slice(1)).join(' ') || word
}

/** "##agenda" and a space make the heading "Agenda", and the writing goes on behind the space. "#42" is a number. */
function createHeadingShortcutRule(): InputRule {
  return new InputRule({
    find: /^(#{1,6})(?!\d+ )(\w[\w-]*) $/,
    handler({ state, range, match: [, hashes = '', word = ''] }) {
      const heading = state.schema.nodes.heading
      const start = state.doc.resolve(range.from)
      if (!heading || !start.node(-1).canReplaceWith(start.index(-1), start.indexAfter(-1), heading)) return null
      state.tr
        .insertText(`${titleCaseHeading(word)} `, range.from, range.to)
        .setBlockType(range.from, range.from, heading, { level: hashes.length })
    },
  })
}

export const Autocorrect = Extension.create({
  name: 'autocorrect',
  addInputRules: () => [
    ...CORRECTIONS.map(
      ([find, replacement]) =>
        new InputRule({
          find,
          handler({ state, range, match }) {
            state.tr.insertText(interpolate(replacement, match), range.from, range.to)
          },
        }),
    ),
    createHeadingShortcutRule(),
  ],
})
