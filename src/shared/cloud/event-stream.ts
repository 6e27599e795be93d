/** Server-sent events, as the service writes them and the pages read them. */

export interface StreamEvent {
  event: string
  data: string
}

/** The events of a text that arrives while a model writes it. A stream that ends without `done` was cut off. */
export interface TextStreamEvents {
  chunk: { text: string }
  done: { model: string }
  error: { message: string; code?: string }
}

/** A comment, which readers skip. It shows that the connection is alive while there is nothing to send. */
export const KEEP_ALIVE_BLOCK = ': waiting\n\n'

/** JSON has no line breaks, so the data is always one line. */
export function formatSseBlock(event: string, data: object): string {
  return `event: ${event}\ndata: ${JSON.stringify(data)}\n\n`
}

/** Takes the complete events out of the text received so far. `rest` is completed by the next read. */
export function parseSseBlocks(buffer: string): { events: StreamEvent[]; rest: string } {
  const blocks = buffer.replaceAll('\r\n', '\n').split('\n\n')
  const rest = blocks.pop() ?? ''
  return { events: blocks.map(parseBlock).filter(({ data }) => data), rest }
}

/** The same for a stream in which each event is one line of data, whether or not an empty line follows. */
export function parseSseLines(buffer: string): { events: StreamEvent[]; rest: string } {
  const lines = buffer.split('\n')
  const rest = lines.pop() ?? ''
  const data = lines.map((line) => line.trim()).filter((line) => line.startsWith('data: '))
  return { events: data.map((line) => ({ event: 'message', data: line.slice('data: '.length) })), rest }
}

function parseBlock(block: string): StreamEvent {
  const parsed = { event: 'message', data: '' }
  for (const line of block.split('\n')) {
    if (line.startsWith('event:')) parsed.event = line.slice('event:'.length).trim()
    if (line.startsWith('data:')) parsed.data += line.slice('data:'.length).trimStart()
  }
  return parsed
}
