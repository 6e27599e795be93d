/** A global shortcut takes its keys from every other program, so it must never be one that reloads a web page. */
export const RECORDING_HOTKEY = 'CommandOrControl+Alt+Shift+R'

/** The same keys, as lists of shortcuts print them. */
export const RECORDING_HOTKEY_LABEL = 'Ctrl+Alt+Shift+R'
export const RECORDING_HOTKEY_MAC_LABEL = '⌥⇧⌘R'
