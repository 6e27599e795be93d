import type { InputRule, PasteRule } from '@tiptap/core'
import { StarterKit } from '@tiptap/starter-kit'

const EMPHASES = new Set(['bold', 'italic', 'strike'])

/** TipTap takes "2 * 3 * 4" for an emphasis and drops the stars. As in Markdown, one begins and ends with a word. */
export const NotesKit = StarterKit.extend({
  addExtensions() {
    return (this.parent?.() ?? []).map((extension) =>
      EMPHASES.has(extension.name)
        ? extension.extend({
            addInputRules() {
              return (this.parent?.() ?? []).map(aroundWords)
            },
            addPasteRules() {
              return (this.parent?.() ?? []).map(aroundWords)
            },
          })
        : extension,
    )
  },
})

function aroundWords<Rule extends InputRule | PasteRule>(rule: Rule): Rule {
  const { handler } = rule
  rule.handler = (props: Parameters<Rule['handler']>[0]) =>
    /^\s|\s$/.test(props.match.at(-1) ?? '') ? undefined : handler(props as never)
  return rule
}
