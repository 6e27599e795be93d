/** A person's terms as text: pasted, read from a file, or saved as one. */

import { triggerDownload } from '@renderer/lib/trigger-download'

/**
 * Several lines hold a term each, so that "Lindqvist, Mara" stays one. A single line is divided at its commas and
 * semicolons.
 */
export function splitTermList(text: string, isCsv = false): string[] {
  const lines = text.replace(/^\uFEFF/, '').split(/\r\n|\r|\n/)
  const pieces = isCsv ? lines.flatMap(csvCells) : splitPlainLines(lines.filter((line) => line.trim()))
  return pieces.map((piece) => piece.trim()).filter(Boolean)
}

function splitPlainLines(lines: string[]): string[] {
  return lines.flatMap((line) => line.split(lines.length > 1 ? '\t' : /[,;\t]+/))
}

/** The cells of one line. A quote counts only at the start of a cell, and two in a row stand for one. */
function csvCells(line: string): string[] {
  const cells: string[] = []
  let cell = ''
  let isQuoted = false
  for (let index = 0; index < line.length; index++) {
    const character = line.charAt(index)
    if (isQuoted) {
      if (character !== '"') cell += character
      else if (line[index + 1] === '"') cell += line[++index]
      else isQuoted = false
    } else if (character === '"' && cell.trim() === '') {
      cell = ''
      isQuoted = true
    } else if (/[,;\t]/.test(character)) {
      cells.push(cell)
      cell = ''
    } else cell += character
  }
  return [...cells, cell]
}

/** Spreadsheets also write UTF-16, and older programs the letters of Western Europe in one byte each. */
export function decodeTermFile(bytes: ArrayBuffer): string {
  const isUtf16 = new DataView(bytes).byteLength > 1 && new DataView(bytes).getUint16(0) === 0xfffe
  if (isUtf16) return new TextDecoder('utf-16le').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('windows-1252').decode(bytes)
  }
}

export function downloadTerms(terms: readonly string[]): void {
  const file = new Blob([`${terms.join('\n')}\n`], { type: 'text/plain;charset=utf-8' })
  triggerDownload(file, 'quorvel-dictionary.txt')
}
