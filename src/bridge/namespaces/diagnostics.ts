import { adapted, local, request } from '../operations'

/** In bytes; only the figures that the browser gives. */
export interface RendererMemory {
  v8Heap?: number
  external?: number
  blinkAllocated?: number
}

export const diagnostics = {
  crashReportsEnabledAtLaunch: local((page) => page.launchValues.crashReportsEnabled !== false),
  getCrashReports: request<() => { enabled: boolean }>('diagnostics:get-crash-reports'),
  setCrashReports: adapted(
    request<(choice: { enabled: boolean }) => { ok: true } | { ok: false; error: string }>(
      'diagnostics:set-crash-reports',
    ),
    (call) => (enabled: boolean) => call({ enabled }),
  ),
  /** A request, because the only figure that a page can read itself counts its buffers as heap. */
  rendererMemory: request<() => RendererMemory>('diagnostics:renderer-memory'),
}
