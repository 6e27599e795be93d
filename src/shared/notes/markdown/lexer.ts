import { Lexer, Tokenizer, type Tokens } from 'marked'
import { PICTURE_DATA } from '../pictures'

/** Leaves as text what the notes have no node for, so that nothing that was written disappears. */
class NotesTokenizer extends Tokenizer {
  /** Only the AI markers. */
  override html(source: string): Tokens.HTML | undefined {
    const [raw, text = ''] = /^ *(<!--ai-(?:start|end)-->) *(?:\n|$)/.exec(source) ?? []
    return raw ? { type: 'html', block: true, pre: false, raw, text } : undefined
  }

  /** Only the line break. */
  override tag(source: string): Tokens.Tag | undefined {
    return /^<br\s*\/?>/i.test(source) ? super.tag(source) : undefined
  }

  /** A single tilde is "about", or part of a time stamp. */
  override del(...args: Parameters<Tokenizer['del']>): Tokens.Del | undefined {
    return args[0].startsWith('~~') ? super.del(...args) : undefined
  }

  /** "[~12:30]: agreed" would pass for the definition of a link. */
  override def(): undefined {}
  override table(): undefined {}
  override url(): undefined {}
}

export function createLexer(): Lexer {
  return new Lexer({ gfm: true, breaks: true, tokenizer: new NotesTokenizer() })
}

export type RestorePictures = (text: string) => string

/** Puts short stand-ins in place of the pictures' data, which would overflow the stack of the lexer's patterns. */
export function takePicturesOut(markdown: string): { text: string; restore: RestorePictures } {
  const pictures: string[] = []
  return {
    text: markdown.replace(PICTURE_DATA, (data) => `data:image/taken;base64,${pictures.push(data) - 1}`),
    restore: (text) => text.replace(/data:image\/taken;base64,(\d+)/g, (taken, index) => pictures[index] ?? taken),
  }
}
