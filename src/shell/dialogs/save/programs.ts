/*
 * Shows a save dialog by running a program and reading the path that it prints. The commands for
 * the platform are tried in order: a path or a cancel ends the search, while a program that fails
 * in another way makes room for the next. What varies between platforms is held in the commands,
 * so that one function can run them all.
 */
import { execFile } from 'node:child_process'
import { isAbsolute, join } from 'node:path'
import type { Platform } from '@shared/launch-values'
import { findProgram } from '../../find-program'
import type { SaveAnswer, SaveRequest } from './request'

/**
 * The exit code that stands for a cancel. The PowerShell script ends with it on purpose.
 */
const CANCELLED = 1

const APPLE_SCRIPT = `on run {theTitle, theName, theFolder}
  activate
  POSIX path of (choose file name with prompt theTitle default name theName default location (POSIX file theFolder))
end run`

/**
 * The values come in through environment variables, so quotes in a name cannot break the script.
 * The output is set to UTF-8 because that is how it is decoded here, and the topmost owner keeps
 * the dialog above other windows.
 */
const POWERSHELL_SCRIPT = [
  'Add-Type -AssemblyName System.Windows.Forms',
  '[Console]::OutputEncoding = [Text.Encoding]::UTF8',
  '$dialog = New-Object System.Windows.Forms.SaveFileDialog',
  '$dialog.Title = $env:SAVE_TITLE',
  '$dialog.InitialDirectory = $env:SAVE_FOLDER',
  '$dialog.FileName = $env:SAVE_NAME',
  '$dialog.Filter = $env:SAVE_FILTER',
  '$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }',
  "if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.FileName } else { exit 1 }",
].join('; ')

interface Command {
  program: string
  args: string[]
  variables?: Record<string, string>
}

/** A dialog by one of the system's own programs. What a person typed is only ever an argument, never script text. */
export async function askProgram(
  request: SaveRequest,
  platform: Platform,
  environment: NodeJS.ProcessEnv,
): Promise<SaveAnswer> {
  for (const { program, args, variables } of commandsFor(request, platform)) {
    const path = findProgram([program], environment)
    const answer = path && (await run(path, args, { ...environment, ...variables }))
    if (answer !== undefined) return answer
  }
  return undefined
}

function commandsFor({ title, folder, name, filters }: SaveRequest, platform: Platform): Command[] {
  // A bar separates the parts of a filter, so it may not occur in a label. "Text" with txt and md
  // becomes "Text|*.txt;*.md" on Windows and "Text (*.txt *.md)" for kdialog.
  const describe = (format: (label: string, patterns: string[]) => string) =>
    filters.map((filter) =>
      format(
        filter.name.replaceAll('|', ' '),
        filter.extensions.map((extension) => (extension === '*' ? '*' : `*.${extension}`)),
      ),
    )
  switch (platform) {
    case 'darwin':
      // After the two dashes a title that begins with a dash is not taken for an option.
      return [{ program: 'osascript', args: ['-e', APPLE_SCRIPT, '--', title, name, folder] }]
    case 'win32': {
      const filter = describe((label, patterns) => `${label}|${patterns.join(';')}`).join('|')
      const variables = { SAVE_TITLE: title, SAVE_FOLDER: folder, SAVE_NAME: name, SAVE_FILTER: filter }
      // The dialogs of Windows Forms need a single-threaded apartment, hence -STA.
      return [{ program: 'powershell.exe', args: ['-NoProfile', '-STA', '-Command', POWERSHELL_SCRIPT], variables }]
    }
    case 'linux': {
      // Without a name the path must end in a slash, or the last folder would be taken for the
      // name of the file.
      const path = join(folder, name || '/')
      const zenityFilters = describe((label, patterns) => `--file-filter=${label} | ${patterns.join(' ')}`)
      const kdialogFilter = describe((label, patterns) => `${label} (${patterns.join(' ')})`).join('|')
      const saving = ['--file-selection', '--save', '--confirm-overwrite']
      return [
        { program: 'zenity', args: [...saving, `--title=${title}`, `--filename=${path}`, ...zenityFilters] },
        { program: 'kdialog', args: [`--title=${title}`, '--getsavefilename', '--', path, kdialogFilter] },
      ]
    }
  }
}

function run(program: string, args: string[], env: NodeJS.ProcessEnv): Promise<SaveAnswer> {
  return new Promise((resolve) => {
    const endWithUs = () => dialog.kill()
    // An open dialog would otherwise outlive this process. The listener is removed once the
    // program ends, so that listeners do not pile up.
    process.once('exit', endWithUs)
    const dialog = execFile(program, args, { env, windowsHide: true }, (error, output) => {
      process.off('exit', endWithUs)
      // Only the one line end that the program adds is removed, since a name may itself end in
      // spaces.
      const path = output.replace(/\r?\n$/, '')
      // The code is a number when the program ran and a string such as ENOENT when it could not
      // start, so only a real exit with 1 is a cancel. Output that is no absolute path counts as
      // no answer.
      if (error) resolve(error.code === CANCELLED ? null : undefined)
      else resolve(isAbsolute(path) ? path : undefined)
    })
  })
}
