/*
 * Describes the menus as plain data and sets nothing itself: the caller passes in labels, state
 * and click handlers and hands the result to the shell. There are two templates, a short one with
 * fixed English labels and a full one for macOS with translated words. Both build their standard
 * items through roleItems, which pairs a role with its word where there is one. The macOS template
 * also carries the Back and Forward items, whose ids let a caller enable them later without a
 * rebuild.
 */
import type { MainStringKey, MainStrings } from '@shared/main-strings'
import { RECORDING_HOTKEY } from '@shared/recordings/hotkey'
import type { MenuItem } from '@shell/api'

/**
 * Exported because the code that enables and disables the two items finds them by these ids.
 */
export const APP_MENU_BACK_ID = 'history-back'
export const APP_MENU_FORWARD_ID = 'history-forward'

/**
 * Links each role to the key of its translation. satisfies checks the keys against MainStringKey
 * and still keeps the exact role names, from which Role is derived; a role has to be listed here
 * before roleItems accepts it.
 */
const ROLE_STRINGS = {
  services: 'menuServices',
  hide: 'menuHide',
  hideOthers: 'menuHideOthers',
  unhide: 'menuShowAll',
  file: 'menuFile',
  close: 'menuCloseWindow',
  edit: 'menuEdit',
  undo: 'menuUndo',
  redo: 'menuRedo',
  cut: 'menuCut',
  copy: 'menuCopy',
  paste: 'menuPaste',
  pasteAndMatchStyle: 'menuPasteAndMatchStyle',
  delete: 'menuDelete',
  selectAll: 'menuSelectAll',
  speech: 'menuSpeech',
  startSpeaking: 'menuStartSpeaking',
  stopSpeaking: 'menuStopSpeaking',
  view: 'menuView',
  resetZoom: 'menuActualSize',
  zoomIn: 'menuZoomIn',
  zoomOut: 'menuZoomOut',
  togglefullscreen: 'menuToggleFullScreen',
  window: 'menuWindow',
  minimize: 'menuMinimize',
  zoom: 'menuZoom',
  front: 'menuBringAllToFront',
} satisfies Record<string, MainStringKey>

type Role = keyof typeof ROLE_STRINGS
/**
 * Partial, because a role without a word is allowed and then gets no label.
 */
type RoleWords = Partial<Record<Role, string>>

interface AppMenuLabels {
  about: string
  settings: string
  checkUpdates: string
  quit: string
  back: string
  forward: string
  resetWindowSize: string
  /** The words of the platform's standard items. One that is missing leaves the platform's own. */
  roles?: RoleWords
}

/**
 * history sets how Back and Forward start out, so a rebuild has to pass the current state. Of the
 * optional actions, a missing resetWindowSize removes its item, while Back and Forward stay in the
 * menu without a click handler.
 */
interface AppMenuOptions {
  labels: AppMenuLabels
  history: { canGoBack: boolean; canGoForward: boolean }
  developer: boolean
  showUpdates: boolean
  actions: Record<'about' | 'settings' | 'checkUpdates' | 'quit', () => void> &
    Partial<Record<'back' | 'forward' | 'resetWindowSize', () => void>>
}

/**
 * One object serves every separator, so it must not be changed in place.
 */
const SEPARATOR: MenuItem = { type: 'separator' }

/**
 * Turns the string table around to be looked up by role: the entry copy: 'menuCopy' becomes copy
 * with the text of strings.menuCopy.
 */
export function appMenuLabelsFrom(strings: MainStrings): AppMenuLabels {
  return {
    about: strings.menuAbout,
    settings: strings.menuSettings,
    checkUpdates: strings.menuCheckUpdates,
    quit: strings.menuQuit,
    back: strings.menuBack,
    forward: strings.menuForward,
    resetWindowSize: strings.menuResetWindowSize,
    roles: Object.fromEntries(Object.entries(ROLE_STRINGS).map(([role, key]) => [role, strings[key]])),
  }
}

/**
 * record is left out where the global shortcut works, and the Record item with it.
 */
interface MinimalMenuOptions {
  developer: boolean
  quit(): void
  /** Where the system does not give us the keys while another program is in front. */
  record?(): void
}

/** For Windows and Linux, where no bar is drawn. It has no reload and no developer tools: they would end a recording. */
export function buildMinimalMenuTemplate({ developer, quit, record }: MinimalMenuOptions): MenuItem[] {
  // The developer tools are added at the end of View for a development run alone.
  const developerRoles = developer ? [{ role: 'toggleDevTools' }] : []
  // Either list may be empty and then adds nothing when spread. Record comes before Quit in the
  // File menu and shows the same keys as the global shortcut.
  const recordItems = record ? [{ label: 'Record', accelerator: RECORDING_HOTKEY, click: record }] : []
  return [
    { label: 'File', submenu: [...recordItems, { label: 'Quit', accelerator: 'Control+Q', click: quit }] },
    { label: 'Edit', submenu: roleItems({}, ['undo', 'redo', '-', 'cut', 'copy', 'paste', 'selectAll']) },
    {
      label: 'View',
      submenu: [...roleItems({}, ['resetZoom', 'zoomIn', 'zoomOut', '-', 'togglefullscreen']), ...developerRoles],
    },
  ]
}

/** The menu bar of macOS. */
export function buildAppMenuTemplate(options: AppMenuOptions): MenuItem[] {
  const words = options.labels.roles ?? {}
  // Counts keys, not filled-in words: a roles object from appMenuLabelsFrom has every role as a
  // key and so counts as having words.
  const hasWords = Object.keys(words).length > 0
  // With words, the menu gets its own label and the items listed here. Without them it is only a
  // role such as 'fileMenu', and the submenu passed in is not used, which leaves the content to
  // the platform.
  const standardMenu = (role: 'file' | 'edit' | 'window', submenu: MenuItem[]): MenuItem =>
    hasWords ? { role: `${role}Menu`, label: words[role], submenu } : { role: `${role}Menu` }
  return [
    applicationMenu(options, words),
    standardMenu('file', roleItems(words, ['close'])),
    standardMenu('edit', [
      ...roleItems(words, [
        'undo',
        'redo',
        '-',
        'cut',
        'copy',
        'paste',
        'pasteAndMatchStyle',
        'delete',
        'selectAll',
        '-',
      ]),
      { label: words.speech ?? 'Speech', submenu: roleItems(words, ['startSpeaking', 'stopSpeaking']) },
    ]),
    viewMenu(options, words),
    standardMenu('window', roleItems(words, ['minimize', 'zoom', '-', 'front'])),
  ]
}

/**
 * The items with a click handler are our own and take their text from labels; the others are
 * standard roles. The update item disappears entirely when showUpdates is false, rather than being
 * disabled.
 */
function applicationMenu({ labels, actions, showUpdates }: AppMenuOptions, words: RoleWords): MenuItem {
  return {
    role: 'appMenu',
    submenu: [
      { label: labels.about, click: actions.about },
      SEPARATOR,
      { label: `${labels.settings}…`, accelerator: 'Command+,', click: actions.settings },
      ...(showUpdates ? [{ label: `${labels.checkUpdates}…`, click: actions.checkUpdates }] : []),
      ...roleItems(words, ['-', 'services', '-', 'hide', 'hideOthers', 'unhide', '-']),
      { label: labels.quit, accelerator: 'Command+Q', click: actions.quit },
    ],
  }
}

/**
 * View is put together by hand, without a menu role, because it mixes our own items with standard
 * ones.
 */
function viewMenu({ labels, actions, history, developer }: AppMenuOptions, words: RoleWords): MenuItem {
  return {
    label: words.view ?? 'View',
    submenu: [
      {
        id: APP_MENU_BACK_ID,
        label: labels.back,
        accelerator: 'Command+[',
        enabled: history.canGoBack,
        click: actions.back,
      },
      {
        id: APP_MENU_FORWARD_ID,
        label: labels.forward,
        accelerator: 'Command+]',
        enabled: history.canGoForward,
        click: actions.forward,
      },
      ...roleItems(words, ['-', 'resetZoom', 'zoomIn', 'zoomOut', '-', 'togglefullscreen']),
      ...(actions.resetWindowSize ? [{ label: labels.resetWindowSize, click: actions.resetWindowSize }] : []),
      ...(developer ? [SEPARATOR, { role: 'toggleDevTools' }] : []),
    ],
  }
}

/** A dash stands for a separator. */
function roleItems(words: RoleWords, roles: (Role | '-')[]): MenuItem[] {
  // With the words { copy: 'Kopieren' }, the roles ['copy', '-', 'cut'] give copy labelled
  // Kopieren, a separator, and cut with an undefined label.
  return roles.map((role) => (role === '-' ? SEPARATOR : { role, label: words[role] }))
}
