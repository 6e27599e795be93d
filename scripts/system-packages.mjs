/**
 * Programs of the system that we need. Any one of `programs` (names or absolute paths) will do; `debian` names the packages that bring it.
 * @typedef {{ what: string, programs: string[], debian: string[] }} SystemPackage
 */

/** @type {SystemPackage} */
export const BROWSER = {
  what: 'a Chromium-family browser',
  programs: [
    ...(process.env.QUORVEL_BROWSER ? [process.env.QUORVEL_BROWSER] : []),
    'chromium',
    'chromium-browser',
    'google-chrome-stable',
    'google-chrome',
    'microsoft-edge',
    'brave-browser',
  ],
  debian: ['chromium', 'chromium-sandbox'],
}

/** @type {SystemPackage[]} */
export const TO_RUN = [BROWSER, { what: 'ffmpeg', programs: ['ffmpeg'], debian: ['ffmpeg'] }]

/** Fetches the sound of a link where its own release can't be reached. @type {SystemPackage} */
export const YT_DLP = { what: 'yt-dlp', programs: ['yt-dlp'], debian: ['yt-dlp'] }

/** Records the computer's sound, on PulseAudio and on PipeWire. @type {SystemPackage} */
export const PACTL = { what: 'pactl', programs: ['pactl'], debian: ['pulseaudio-utils'] }

/** Lets the cloud service transcribe English before any model is downloaded. @type {SystemPackage} */
export const POCKETSPHINX = {
  what: 'a basic speech recognizer',
  programs: ['/usr/bin/pocketsphinx_batch'],
  debian: ['pocketsphinx', 'pocketsphinx-en-us'],
}

/** @type {SystemPackage[]} */
const COMPILER = [
  { what: 'a C++ compiler', programs: ['g++', 'clang++'], debian: ['g++'] },
  { what: 'make', programs: ['make'], debian: ['make'] },
]

/** The database library is compiled where no ready-made build can be fetched. @type {SystemPackage[]} */
export const TO_COMPILE = [...COMPILER, { what: 'Python', programs: ['python3'], debian: ['python3'] }]

/** @type {SystemPackage[]} */
export const TO_BUILD_ENGINE = [...COMPILER, { what: 'cmake', programs: ['cmake'], debian: ['cmake'] }]

/** @type {SystemPackage[]} */
export const TO_BUILD_MDF = [
  { what: 'clang', programs: ['clang'], debian: ['clang'] },
  { what: 'a linker for WebAssembly', programs: ['wasm-ld'], debian: ['lld'] },
  {
    what: 'a C library for WebAssembly',
    programs: ['/usr/lib/wasm32-wasi'],
    debian: ['wasi-libc', 'libclang-rt-dev-wasm32'],
  },
]

/** A whole desktop for the tests: screen, window manager, panel, notifications, keyring; and speech. @type {SystemPackage[]} */
export const TO_TEST = [
  { what: 'a virtual display', programs: ['Xvfb'], debian: ['xvfb', 'fonts-dejavu-core'] },
  { what: 'a window manager', programs: ['openbox'], debian: ['openbox'] },
  { what: 'xdotool', programs: ['xdotool'], debian: ['xdotool'] },
  { what: 'wmctrl', programs: ['wmctrl'], debian: ['wmctrl'] },
  { what: 'xprop', programs: ['xprop'], debian: ['x11-utils'] },
  { what: 'xrandr', programs: ['xrandr'], debian: ['x11-xserver-utils'] },
  { what: 'a message bus', programs: ['dbus-daemon'], debian: ['dbus'] },
  { what: 'a keyring', programs: ['gnome-keyring-daemon'], debian: ['gnome-keyring'] },
  { what: 'a notification server', programs: ['dunst'], debian: ['dunst'] },
  { what: 'a panel with a tray', programs: ['xfce4-panel'], debian: ['xfce4-panel'] },
  { what: 'the desktop’s opener', programs: ['xdg-open'], debian: ['xdg-utils'] },
  { what: 'pdftotext', programs: ['pdftotext'], debian: ['poppler-utils'] },
  { what: 'ps', programs: ['ps'], debian: ['procps'] },
  {
    what: 'a C# compiler',
    programs: ['mcs'],
    debian: ['mono-mcs', 'libmono-system-drawing4.0-cil', 'libmono-system-windows-forms4.0-cil'],
  },
  YT_DLP,
  POCKETSPHINX,
  PACTL,
  { what: 'a sound server', programs: ['pulseaudio'], debian: ['pulseaudio'] },
  { what: 'a speech synthesiser', programs: ['flite'], debian: ['flite'] },
  {
    what: 'recorded telephone prompts',
    programs: ['/usr/share/asterisk/sounds/en_US_f_Allison'],
    debian: ['asterisk-core-sounds-en-g722'],
  },
  { what: 'recorded readings', programs: ['/usr/share/pocketsphinx/test/data'], debian: ['pocketsphinx-testdata'] },
]
