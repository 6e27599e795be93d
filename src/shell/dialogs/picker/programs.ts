import { execFile } from 'node:child_process'
import { isAbsolute, join } from 'node:path'
import { findProgram } from '@node/find-program'
import { ANSWER_IN_UTF8 } from '@node/processes/powershell'
import type { Platform } from '@shared/launch-values'
import type { PickerAnswer, PickerRequest } from './request'

const CANCELLED = 1

const APPLE_CHOICE = {
  save: 'choose file name default name theName',
  file: 'choose file',
  folder: 'choose folder',
}

const WINDOWS_FILE_FIELDS = [
  '$dialog.Title = $env:PICKER_TITLE',
  '$dialog.InitialDirectory = $env:PICKER_FOLDER',
  '$dialog.FileName = $env:PICKER_NAME',
  '$dialog.Filter = $env:PICKER_FILTER',
]

const WINDOWS_DIALOG = {
  save: { type: 'SaveFileDialog', fields: WINDOWS_FILE_FIELDS, result: 'FileName' },
  file: { type: 'OpenFileDialog', fields: WINDOWS_FILE_FIELDS, result: 'FileName' },
  folder: { type: 'FolderBrowserDialog', fields: ['$dialog.Description = $env:PICKER_TITLE'], result: 'SelectedPath' },
}

const ZENITY_SWITCHES = { save: ['--save', '--confirm-overwrite'], file: [], folder: ['--directory'] }
const KDIALOG_SWITCH = { save: '--getsavefilename', file: '--getopenfilename', folder: '--getexistingdirectory' }

interface Command {
  program: string
  args: string[]
  variables?: Record<string, string>
}

/** A dialog by one of the system's own programs. What a person typed is only ever an argument, never script text. */
export async function askProgram(
  request: PickerRequest,
  platform: Platform,
  environment: NodeJS.ProcessEnv,
): Promise<PickerAnswer> {
  for (const { program, args, variables } of commandsFor(request, platform)) {
    const path = findProgram([program], environment)
    const answer = path && (await run(path, args, { ...environment, ...variables }))
    if (answer !== undefined) return answer
  }
  return undefined
}

function commandsFor({ kind, title, folder, name, filters }: PickerRequest, platform: Platform): Command[] {
  const describe = (format: (label: string, patterns: string[]) => string) =>
    filters.map((filter) =>
      format(
        filter.name.replaceAll('|', ' '),
        filter.extensions.map((extension) => (extension === '*' ? '*' : `*.${extension}`)),
      ),
    )
  switch (platform) {
    case 'darwin':
      return [{ program: 'osascript', args: ['-e', appleScript(kind), '--', title, name, folder] }]
    case 'win32': {
      const filter = describe((label, patterns) => `${label}|${patterns.join(';')}`).join('|')
      const variables = { PICKER_TITLE: title, PICKER_FOLDER: folder, PICKER_NAME: name, PICKER_FILTER: filter }
      return [
        { program: 'powershell.exe', args: ['-NoProfile', '-STA', '-Command', powerShellScript(kind)], variables },
      ]
    }
    case 'linux': {
      const path = join(folder, name || '/')
      const zenityFilters = describe((label, patterns) => `--file-filter=${label} | ${patterns.join(' ')}`)
      const kdialogFilter = describe((label, patterns) => `${label} (${patterns.join(' ')})`).join('|')
      const switches = ['--file-selection', ...ZENITY_SWITCHES[kind]]
      return [
        { program: 'zenity', args: [...switches, `--title=${title}`, `--filename=${path}`, ...zenityFilters] },
        { program: 'kdialog', args: [`--title=${title}`, KDIALOG_SWITCH[kind], '--', path, kdialogFilter] },
      ]
    }
  }
}

function appleScript(kind: PickerRequest['kind']): string {
  return `on run {theTitle, theName, theFolder}
  activate
  POSIX path of (${APPLE_CHOICE[kind]} with prompt theTitle default location (POSIX file theFolder))
end run`
}

function powerShellScript(kind: PickerRequest['kind']): string {
  const { type, fields, result } = WINDOWS_DIALOG[kind]
  const lines = [
    'Add-Type -AssemblyName System.Windows.Forms',
    `$dialog = New-Object System.Windows.Forms.${type}`,
    ...fields,
    '$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }',
    `if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.${result} } else { exit 1 }`,
  ]
  return ANSWER_IN_UTF8 + lines.join('; ')
}

function run(program: string, args: string[], env: NodeJS.ProcessEnv): Promise<PickerAnswer> {
  return new Promise((resolve) => {
    const endWithUs = () => dialog.kill()
    process.once('exit', endWithUs)
    const dialog = execFile(program, args, { env, windowsHide: true }, (error, output) => {
      process.off('exit', endWithUs)
      const path = output.replace(/\r?\n$/, '')
      if (error) resolve(error.code === CANCELLED ? null : undefined)
      else resolve(isAbsolute(path) ? path : undefined)
    })
  })
}
