/** Our entry in the Start menu. It is a file that Windows itself has to write. */
import { join } from 'node:path'
import koffi, { type TypeObject } from 'koffi'
import { createObject, getFolderPath, initializeObjects } from './native'

export interface StartMenuEntry {
  name: string
  program: string
  /** As one would type them, in quotes where they hold a space. */
  args: string
  iconPath: string
}

const MENU_OF_THE_PERSON = 2
const LONGEST_PATH = 260
const FOR_THREADS_WITH_WINDOWS = 2
const IN_THIS_PROCESS = 1
const POINTER_BYTES = 8

/** The oldest kinds of objects differ only in the first number of their names. */
const nameOf = (first: number) => {
  const name = Buffer.from('0000000000000000c000000000000046', 'hex')
  name.writeUInt32LE(first)
  return name
}
const LINK = nameOf(0x21401)
const AS_LINK = nameOf(0x214f9)
const AS_FILE = nameOf(0x10b)

/** An object begins with the address of its list of functions. */
const method = (place: number, definition: string) => ({ place, type: koffi.proto(definition) })
const queryInterface = method(0, 'int32 QueryInterface(void *self, void *kind, _Out_ void **object)')
const release = method(2, 'int32 Release(void *self)')
const setArguments = method(11, 'int32 SetArguments(void *link, str16 args)')
const setIcon = method(17, 'int32 SetIconLocation(void *link, str16 path, int index)')
const setPath = method(20, 'int32 SetPath(void *link, str16 path)')
const save = method(6, 'int32 Save(void *file, str16 path, int isItsPlace)')

export function writeStartMenuEntry({ name, program, args, iconPath }: StartMenuEntry): void {
  const folder = Buffer.alloc(LONGEST_PATH * 2)
  check(getFolderPath(0, MENU_OF_THE_PERSON, 0, 0, folder))
  const path = join(folder.toString('utf16le').replace(/\0.*$/s, ''), `${name}.lnk`)

  initializeObjects(null, FOR_THREADS_WITH_WINDOWS)
  const link = [null]
  const file = [null]
  check(createObject(LINK, null, IN_THIS_PROCESS, AS_LINK, link))
  call(link[0], setPath, program)
  call(link[0], setArguments, args)
  call(link[0], setIcon, iconPath, 0)
  call(link[0], queryInterface, AS_FILE, file)
  call(file[0], save, path, 1)
  call(file[0], release)
  call(link[0], release)
}

function call(self: unknown, { place, type }: { place: number; type: TypeObject }, ...args: unknown[]): void {
  const functions = koffi.decode(self, 'void *')
  check(koffi.call(koffi.decode(functions, place * POINTER_BYTES, 'void *'), type, self, ...args))
}

function check(result: number): void {
  if (result < 0) throw new Error(`Windows refused an entry in the Start menu: 0x${(result >>> 0).toString(16)}`)
}
