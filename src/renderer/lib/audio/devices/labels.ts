/** The words that systems put around a device's own name, as in "Microphone (Shure MV6)". */
const DEVICE_WRAPPERS = new Set([
  ...'microphone mikrofon micro microfono micrófono microfone microfoon mikrofoni микрофон'.split(' '),
  ...'speakers speaker lautsprecher haut-parleurs altavoces altoparlanti alto-falantes luidsprekers'.split(' '),
  ...'högtalare højttalere høyttalere kaiuttimet głośniki динамики hoparlörler'.split(' '),
])

const ALIAS_PREFIX = /^(default|standard|par défaut|communications)\s*-\s*/i
const USB_ID = /\s*\([\da-f]{4}:[\da-f]{4}\)$/i

/** "Default - Jabra Link" gives "Jabra Link". */
export function withoutAliasPrefix(label: string): string {
  return label.trim().replace(ALIAS_PREFIX, '')
}

/** "Microphone (Shure MV6) (14ed:1026)" gives "Shure MV6". */
export function cleanDeviceLabel(label: string): string {
  return unwrap(withoutAliasPrefix(label).replace(USB_ID, '')).trim() || label.trim()
}

/** The names for a picker. Devices whose cleaned names would read the same keep their full labels. */
export function distinctDeviceNames(labels: readonly string[]): string[] {
  const names = labels.map(cleanDeviceLabel)
  return labels.map((label) => {
    const name = cleanDeviceLabel(label)
    return names.indexOf(name) === names.lastIndexOf(name) ? name : label
  })
}

function unwrap(name: string): string {
  const [, wrapper = '', inner = ''] = /^([^(]+)\((.+)\)$/.exec(name) ?? []
  const isWrapped = DEVICE_WRAPPERS.has(wrapper.trim().toLowerCase()) && inner.trim() !== '' && isBalanced(inner)
  return isWrapped ? inner : name
}

function isBalanced(text: string): boolean {
  let depth = 0
  for (const character of text) {
    if (character === '(') depth++
    if (character === ')' && --depth < 0) return false
  }
  return depth === 0
}
