/** Loaded under Wine before the program: brings it the signals and messages that `node.mjs` gets. */
import { connect } from 'node:net'
import { createInterface } from 'node:readline'
import { deserialize, serialize } from 'node:v8'

/**
 * Returns the function that sends.
 * @param {import('node:net').Socket} socket
 * @param {(message: any) => void} receive
 */
export function exchange(socket, receive) {
  socket.on('error', () => {})
  createInterface({ input: socket }).on('line', (line) => receive(deserialize(Buffer.from(line, 'base64'))))
  return (/** @type {unknown} */ message) => socket.write(`${serialize(message).toString('base64')}\n`)
}

const { LINK_PORT, LINK_HAS_MESSAGES, LINK_HOME } = process.env
// Wine takes the home folder of the account, and files would be saved there.
if (LINK_HOME) process.env.USERPROFILE = LINK_HOME
if (LINK_PORT) {
  // Not for its children.
  delete process.env.LINK_PORT
  const socket = connect(Number(LINK_PORT), '127.0.0.1').unref()
  const send = exchange(socket, ({ signal, message }) => {
    if (!signal) process.emit('message', message, undefined)
    else if (!process.emit(signal, signal)) process.exit(1)
  })
  // `kill -9` of the parent is meant for this process.
  socket.on('close', () => process.kill(process.pid, 'SIGKILL'))
  if (LINK_HAS_MESSAGES) process.send = send
}
