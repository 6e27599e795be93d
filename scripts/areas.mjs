/**
 * Who may import whom. Within a layer an area imports only the areas listed before it; `npm run check` enforces that.
 * Change the order when the code teaches a better one. There are no exceptions.
 *
 * An entry is a folder (`files/`), a file without its extension (`settings`), the files that lie directly in a folder
 * (`lib/*`), or a folder of independent areas, none of which imports another (`pages/*\/`). The longest match wins.
 *
 * @typedef {object} Layer
 * @property {string} root
 * @property {string} alias
 * @property {string[]} uses The aliases of the layers that it may import.
 * @property {string} rule What to do instead of importing another layer.
 * @property {boolean} [runsInPages] Such code can't import Node.js modules.
 * @property {string[]} [areas] Without a list the whole layer is one area.
 */

/** @type {Layer[]} */
export const LAYERS = [
  {
    root: 'src/shared',
    alias: '@shared',
    uses: [],
    rule: 'shared runs in every process, so it imports no other layer.',
    runsInPages: true,
  },
  {
    root: 'src/bridge',
    alias: '@bridge',
    uses: ['@shared'],
    rule: 'The bridge is the contract of both sides: move what it needs to shared.',
    runsInPages: true,
  },
  {
    root: 'src/node',
    alias: '@node',
    uses: ['@shared'],
    rule: 'The main process and the cloud service both run this code: take what it needs as an argument.',
    areas: ['*', 'processes/', 'llm/', 'speech/', 'speakers/'],
  },
  {
    root: 'src/shell',
    alias: '@shell',
    uses: ['@shared'],
    rule: 'The shell knows nothing of the application: take what it needs as an argument.',
  },
  {
    root: 'src/main',
    alias: '@main',
    uses: ['@shared', '@bridge', '@node', '@shell'],
    rule: 'The main process reaches pages through the bridge and the cloud service over HTTP.',
    areas: [
      '*',
      'files/',
      'database/',
      'programs/',
      'window/',
      'strings/',
      'settings',
      'pdf/',
      'user-files/',
      'notifications/',
      'diagnostics/',
      'cloud/',
      'offline/recordings/',

      'recording/',
      'audio/',
      'ytdlp/',

      'offline/activity/',
      'offline/hardware/',
      'offline/models/',
      'offline/engine/',
      'offline/transcribe/',
      'offline/speakers/',
      'offline/llm/runtime/',
      'offline/llm/queue/',

      'offline/text/',
      'offline/enrich/',
      'offline/jobs/',
      'offline/live-session/',
      'offline/editing/',
      'offline/setup/',
      'offline/transcripts/',
      'overlays/',
      'meeting/',
      'sync/',

      'cache/',
      'sign-in/',
      'quit/',
      'updates/',
      'menu/',
      'tray/',
      'app/',
      'index',
    ],
  },
  {
    root: 'src/renderer',
    alias: '@renderer',
    uses: ['@shared', '@bridge'],
    rule: 'Pages reach the main process only through the bridge.',
    runsInPages: true,
    areas: [
      'styles/',
      'lib/*',
      'lib/i18n/',
      'lib/markdown/',
      'lib/progress/',
      'lib/errors/',
      'lib/notify/',
      'lib/recording/',
      'lib/recovery/backups/',
      'lib/session/',
      'lib/cloud/',
      'lib/navigation/',
      'lib/media/',
      'lib/reports/',
      'lib/consent/',
      'lib/preferences/',
      'lib/account/',
      'lib/appearance/',
      'lib/updates/',
      'lib/feedback/',
      'lib/support/',
      'lib/transcript/',
      'lib/local-mode/',
      'lib/sync/',
      'lib/post-processing/',
      'lib/library/',
      'lib/collections/',
      'lib/ai/',
      'lib/recovery/',
      'lib/upload/',
      'lib/audio/',
      'lib/live/',
      'lib/screen/',
      'lib/suggestions/',
      'lib/export/',
      'lib/activity/',

      'meeting/state/',

      'components/ui/',
      'components/page/',
      'components/markdown/',
      'components/language/',
      'components/consent/',
      'components/session/',
      'components/local-mode/',
      'components/recording/',
      'components/transcribe/',
      'components/activity/',
      'components/status/',

      'pages/*/',
      'app/',
    ],
  },
  {
    root: 'cloud',
    alias: '@cloud',
    uses: ['@shared', '@node'],
    rule: 'The cloud service shares only shared and node with the application.',
    areas: [
      'store/',
      'http/',
      'pages/',
      'areas/mail/',
      'areas/account/',
      'areas/sign-in/',
      'areas/preferences/',
      'areas/public-settings/',
      'areas/events/',
      'areas/downloads/',
      'areas/ai/',
      'areas/speech/',
      'areas/live/',
      'areas/updates/',
      'areas/collections/',
      'areas/sessions/',
      'areas/transcripts/',
      'areas/prompts/',
      'areas/suggestions/',
      'areas/stats/',
      'areas/feedback/',
      'areas/announcements/',
      'areas/support/',
      '*',
    ],
  },
  {
    root: 'test',
    alias: '@test',
    uses: ['@shared', '@bridge', '@node', '@shell', '@main', '@renderer', '@cloud'],
    rule: '',
    areas: ['*/'],
  },
]

/** The UI kit is stricter than its place in the order: it knows no store, query or bridge. */
export const KIT = {
  root: 'src/renderer/components/ui/',
  mayImport: /^(src\/shared\/|src\/renderer\/(components\/ui\/|lib\/(i18n\/|keys\.ts)))/,
  forbiddenPackages: ['@tanstack/react-query', 'zustand', 'react-router'],
}
