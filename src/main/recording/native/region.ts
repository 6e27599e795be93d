/** Where displays and windows lie, in the screen's own pixels. */
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import { runProgram } from '@node/processes/run'
import { errorMessage } from '@shared/errors'
import type { Rectangle } from '@shared/geometry'
import { SECOND } from '@shared/time/durations'
import type { Display } from '@shell/api'

const log = createLogger('window-display-resolver')

const RECT_TIMEOUT_MS = 8 * SECOND

interface WindowRect {
  left: number
  top: number
  right: number
  bottom: number
}

export interface DisplayRegion {
  display: Display
  region: Rectangle
}

/** Without the displays that have no size. */
export function listDisplayRegions(): DisplayRegion[] {
  const { displays } = getShell()
  return displays.all().flatMap((display) => {
    const region = displays.toPixels(display.bounds)
    return region.width > 0 && region.height > 0 ? { display, region } : []
  })
}

/** The number of a window, which Windows calls its handle. Null for anything but a window's source. */
export function parseWindowSourceHwnd(sourceId: string): number | null {
  return Number(sourceId.match(/^window:(\d+):\d+$/)?.[1]) || null
}

/** Null when the window cannot be measured. Never rejects. */
export async function getWindowPhysicalRect(hwnd: number, run = runProgram): Promise<WindowRect | null> {
  try {
    const { exitCode, stdout, stderr } = await run('powershell.exe', buildGetWindowRectPsArgs(hwnd), {
      timeoutMs: RECT_TIMEOUT_MS,
    })
    const rect = exitCode === 0 ? parseGetWindowRectStdout(stdout) : null
    if (!rect) log.warn(`no usable rectangle for window ${hwnd}: ${(stdout.trim() || stderr.trim()).slice(0, 200)}`)
    return rect
  } catch (error) {
    log.warn(`window ${hwnd} could not be measured: ${errorMessage(error)}`)
    return null
  }
}

/** Without the first call, Windows answers in units that depend on the display's scaling. */
function buildGetWindowRectPsArgs(hwnd: number): string[] {
  const script = [
    "Add-Type -Namespace QvWin -Name Native -MemberDefinition @'",
    '[DllImport("user32.dll")] public static extern bool SetProcessDPIAware();',
    '[StructLayout(LayoutKind.Sequential)] public struct RECT { public int Left; public int Top; public int Right; public int Bottom; }',
    '[DllImport("user32.dll")] public static extern bool GetWindowRect(System.IntPtr hWnd, out RECT lpRect);',
    "'@",
    '[void][QvWin.Native]::SetProcessDPIAware()',
    '$r = New-Object QvWin.Native+RECT',
    `$ok = [QvWin.Native]::GetWindowRect([System.IntPtr]${Math.trunc(hwnd)}, [ref]$r)`,
    'if ($ok) { Write-Output "QVRECT $($r.Left) $($r.Top) $($r.Right) $($r.Bottom)" } else { Write-Output "QVRECT FAIL" }',
  ]
  return ['-NoProfile', '-NonInteractive', '-Command', script.join('\n')]
}

export function parseGetWindowRectStdout(output: string): WindowRect | null {
  const edges = output
    .match(/QVRECT (-?\d+) (-?\d+) (-?\d+) (-?\d+)/)
    ?.slice(1)
    .map(Number)
  const [left = 0, top = 0, right = 0, bottom = 0] = edges ?? []
  return right > left && bottom > top ? { left, top, right, bottom } : null
}

/** The display on which the middle of the window lies, else the nearest one, which can be the wrong one. */
export function pickDisplayForRect(
  { left, top, right, bottom }: WindowRect,
  displays: DisplayRegion[],
): (DisplayRegion & { match: 'contains' | 'nearest' }) | null {
  const x = (left + right) / 2
  const y = (top + bottom) / 2
  const containing = displays.find(
    ({ region }) => x >= region.x && x < region.x + region.width && y >= region.y && y < region.y + region.height,
  )
  if (containing) return { ...containing, match: 'contains' }
  const distance = ({ region }: DisplayRegion) =>
    Math.hypot(gap(x, region.x, region.width), gap(y, region.y, region.height))
  const nearest = displays.reduce<DisplayRegion | null>(
    (best, each) => (!best || distance(each) < distance(best) ? each : best),
    null,
  )
  return nearest && { ...nearest, match: 'nearest' }
}

function gap(point: number, start: number, length: number): number {
  return Math.max(start - point, point - (start + length), 0)
}
