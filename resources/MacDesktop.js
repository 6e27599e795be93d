// The desktop of macOS for a program without windows of its own: its icon in the menu bar with a menu, sleep and the lock
// screen. macOS runs it (`osascript -l JavaScript`). It takes JSON from each line of its input, writes JSON for each event,
// and ends with its input.
//
//   {"icon":{"tiff":BASE64,"width":POINTS,"height":POINTS},"toolTip":TEXT}   null takes the icon away
//   {"menu":[{"id":NUMBER,"label":TEXT or null,"isEnabled":BOOLEAN,"submenu":[…]}]}   opens it at the icon
//
//   {"event":"menu-requested"}   {"event":"chosen","id":NUMBER}   {"event":"suspend"}, "resume", "lock-screen", "unlock-screen"
//   {"event":"session-ending"}   the person logs out or shuts down

ObjC.import('Cocoa')

const ACCESSORY = 1
const FIT_TO_CONTENT = -1
const UTF8 = 4
const WORKSPACE_EVENTS = {
  suspend: 'NSWorkspaceWillSleepNotification',
  resume: 'NSWorkspaceDidWakeNotification',
  'session-ending': 'NSWorkspaceWillPowerOffNotification',
}
const SCREEN_EVENTS = { 'lock-screen': 'com.apple.screenIsLocked', 'unlock-screen': 'com.apple.screenIsUnlocked' }

const input = $.NSFileHandle.fileHandleWithStandardInput
const output = $.NSFileHandle.fileHandleWithStandardOutput
const tell = (message) => output.writeData($(`${JSON.stringify(message)}\n`).dataUsingEncoding(UTF8))
const selectorOf = (event) => `${event.replace('-', '')}:`

let statusItem = null
let unread = ''

function readInput() {
  const data = input.availableData
  // The bridge may hand over a large integer as text.
  if (Number(data.length) === 0) return $.NSApp.terminate(null)
  const lines = (unread + $.NSString.alloc.initWithDataEncoding(data, UTF8).js).split('\n')
  unread = lines.pop()
  for (const line of lines) carryOut(JSON.parse(line))
  input.waitForDataInBackgroundAndNotify
}

function carryOut(command) {
  if ('icon' in command) showIcon(command)
  if ('menu' in command) openMenu(command.menu)
}

function showIcon({ icon, toolTip }) {
  if (!icon) {
    if (statusItem) $.NSStatusBar.systemStatusBar.removeStatusItem(statusItem)
    statusItem = null
    return
  }
  if (!statusItem) {
    statusItem = $.NSStatusBar.systemStatusBar.statusItemWithLength(FIT_TO_CONTENT)
    statusItem.button.target = listener
    statusItem.button.action = 'request:'
  }
  const image = $.NSImage.alloc.initWithData($.NSData.alloc.initWithBase64EncodedStringOptions(icon.tiff, 0))
  image.size = $.NSMakeSize(icon.width, icon.height)
  statusItem.button.image = image
  statusItem.button.toolTip = toolTip
}

function openMenu(entries) {
  if (!statusItem) return
  const { button } = statusItem
  const below = $.NSMakePoint(0, button.frame.size.height + 4)
  toMenu(entries).popUpMenuPositioningItemAtLocationInView($(), below, button)
}

function toMenu(entries) {
  const menu = $.NSMenu.alloc.init
  menu.autoenablesItems = false
  for (const { id, label, isEnabled, submenu } of entries) {
    if (label === null) {
      menu.addItem($.NSMenuItem.separatorItem)
      continue
    }
    const item = $.NSMenuItem.alloc.initWithTitleActionKeyEquivalent(label, 'choose:', '')
    item.target = listener
    item.tag = id
    item.enabled = isEnabled
    if (submenu) item.submenu = toMenu(submenu)
    menu.addItem(item)
  }
  return menu
}

const method = (implementation) => ({ types: ['void', ['id']], implementation })
const methods = {
  'read:': method(readInput),
  'request:': method(() => tell({ event: 'menu-requested' })),
  'choose:': method((item) => tell({ event: 'chosen', id: Number(item.tag) })),
}
for (const event of Object.keys({ ...WORKSPACE_EVENTS, ...SCREEN_EVENTS })) {
  methods[selectorOf(event)] = method(() => tell({ event }))
}
ObjC.registerSubclass({ name: 'QuorvelListener', methods })
const listener = $.QuorvelListener.alloc.init

function follow(center, notifications) {
  for (const [event, name] of Object.entries(notifications)) {
    center.addObserverSelectorNameObject(listener, selectorOf(event), name, $())
  }
}

const app = $.NSApplication.sharedApplication
app.setActivationPolicy(ACCESSORY)
follow($.NSWorkspace.sharedWorkspace.notificationCenter, WORKSPACE_EVENTS)
follow($.NSDistributedNotificationCenter.defaultCenter, SCREEN_EVENTS)
$.NSNotificationCenter.defaultCenter.addObserverSelectorNameObject(
  listener,
  'read:',
  'NSFileHandleDataAvailableNotification',
  input,
)
input.waitForDataInBackgroundAndNotify
app.run
