/**
 * Waits for global shortcuts of macOS, which come only to a process whose main thread runs the system's event loop. Each
 * argument is KEY:MODIFIERS. It writes a line for each: "ours", or "taken" when another program has it; after that the
 * position of each shortcut that is pressed. It ends with its input, so that after a crash no shortcut stays taken.
 */
import { writeSync } from 'node:fs'
import { Worker } from 'node:worker_threads'
import koffi from 'koffi'

const STANDARD_OUTPUT = 1
const ONLY_WHILE_WE_RUN = 0
const HOT_KEY_PRESSED = 5

/** macOS names events and types by four letters. */
const code = (letters: string) => Buffer.from(letters).readUInt32BE()

const carbon = koffi.load('/System/Library/Frameworks/Carbon.framework/Carbon')
koffi.struct('HotKeyId', { signature: 'uint32', id: 'uint32' })
koffi.struct('EventType', { class: 'uint32', kind: 'uint32' })
const Handler = koffi.proto('int32 Handler(void *next, void *event, void *data)')

const getTarget = carbon.func('void *GetApplicationEventTarget()')
const installHandler = carbon.func(
  'int32 InstallEventHandler(void *target, Handler *handler, uintptr count, EventType *types, void *data, void *reference)',
)
const registerHotKey = carbon.func(
  'int32 RegisterEventHotKey(uint32 key, uint32 modifiers, HotKeyId id, void *target, uint32 options, _Out_ void **reference)',
)
const getParameter = carbon.func(
  'int32 GetEventParameter(void *event, uint32 name, uint32 type, void *actualType, uintptr size, void *actualSize, _Out_ HotKeyId *value)',
)
const runEventLoop = carbon.func('void RunApplicationEventLoop()')

const say = (line: string | number) => writeSync(STANDARD_OUTPUT, `${line}\n`)

const onPress = koffi.register((_next: unknown, event: unknown) => {
  const pressed = { signature: 0, id: 0 }
  getParameter(event, code('----'), code('hkid'), null, koffi.sizeof('HotKeyId'), null, pressed)
  say(pressed.id)
  return 0
}, koffi.pointer(Handler))

const target = getTarget()
installHandler(target, onPress, 1, { class: code('keyb'), kind: HOT_KEY_PRESSED }, null, null)
for (const [id, shortcut] of process.argv.slice(2).entries()) {
  const [key, modifiers] = shortcut.split(':').map(Number)
  const failure = registerHotKey(key, modifiers, { signature: code('Qrvl'), id }, target, ONLY_WHILE_WE_RUN, [null])
  say(failure ? 'taken' : 'ours')
}
// The main thread comes back from the event loop only for a shortcut.
new Worker(`require('node:fs').readSync(0, Buffer.alloc(1)); process.kill(process.pid, 'SIGKILL')`, { eval: true })
runEventLoop()
