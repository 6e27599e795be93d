/** The part of the browser's debugging protocol that we use. */
export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/**
 * When bounds are set, the browser refuses any state but `normal` together with a position or
 * size.
 */
export interface WindowBounds {
  left: number
  top: number
  width: number
  height: number
  windowState: WindowState
}

export interface TargetInfo {
  targetId: string
  url: string
}

export interface RemoteObject {
  type: string
  subtype?: string
  /**
   * Absent also for a value that JSON cannot carry, such as `undefined`, so `type` has to be read
   * with it.
   */
  value?: unknown
  description?: string
  objectId?: string
  preview?: { properties: { name: string; value?: string }[] }
}

export interface ExceptionDetails {
  text: string
  exception?: RemoteObject
}

/**
 * A script that throws still gets an ordinary reply, so `exceptionDetails` has to be looked at
 * before `result` is used.
 */
export interface Evaluation {
  result: RemoteObject
  exceptionDetails?: ExceptionDetails
}

/**
 * The browser holds the request until a command that names its `requestId` continues, fulfils or
 * fails it.
 */
export interface PausedRequest {
  requestId: string
  frameId: string
  /**
   * The fragment comes apart from `url`; the full address needs both.
   */
  request: { url: string; urlFragment?: string }
  /** One of these two is present once the answer has begun. */
  responseStatusCode?: number
  responseErrorReason?: string
  responseHeaders?: { name: string; value: string }[]
}

/**
 * Each name maps to a tuple of arguments, so the name alone fixes the payload's type. An empty
 * tuple declares no payload, even where the protocol sends one.
 */
export interface ProtocolEvents {
  'Browser.downloadWillBegin': [{ guid: string; suggestedFilename: string }]
  'Browser.downloadProgress': [{ guid: string; state: 'inProgress' | 'completed' | 'canceled' }]
  'Fetch.requestPaused': [PausedRequest]
  'Inspector.targetCrashed': []
  'Page.frameNavigated': [{ frame: { id: string; url: string; urlFragment?: string; unreachableUrl?: string } }]
  'Page.frameRequestedNavigation': [{ frameId: string; reason: string }]
  'Page.frameStartedNavigating': [{ frameId: string; navigationType: string }]
  'Page.frameStoppedLoading': [{ frameId: string }]
  'Page.javascriptDialogOpening': [{ type: string }]
  'Page.javascriptDialogClosed': []
  'Page.loadEventFired': []
  'Page.windowOpen': [{ url: string }]
  'Runtime.bindingCalled': [{ name: string; payload: string }]
  'Runtime.consoleAPICalled': [{ type: string; args: RemoteObject[] }]
  'Runtime.exceptionThrown': [{ exceptionDetails: ExceptionDetails }]
  'Tracing.dataCollected': [{ value: { args?: { data?: { frames?: { frame: string; processId?: number }[] } } }[] }]
  'Tracing.tracingComplete': []
}

/** In bytes. Older browsers report only `usedSize`. */
export interface HeapUsage {
  usedSize: number
  /**
   * Absent means not reported, which differs from zero.
   */
  backingStorageSize?: number
  embedderHeapUsedSize?: number
}
