/*
 * Connects the calls that pages make about the floating recorder and the live captions to one
 * object for each. Most handlers pass their arguments straight on, but some first look at the page
 * that called. Configuration and meeting bar answers count from the main window alone, while
 * resizing, closing and remembering the voice count from the captions window alone. Both objects
 * start after their handlers are registered, and their two stops are returned as one.
 */
import { flowOverlays } from '@bridge/namespaces/flow-overlays'
import { liveCaptions } from '@bridge/namespaces/live-captions'
import * as schemas from '@bridge/schemas/flow-overlays'
import * as captionSchemas from '@bridge/schemas/live-captions'
import { combineStops, type Stop } from '@main/lifecycle'
import { serve } from '@main/serve'
import { getMainWindow } from '@main/window/main-window'
import type { ShellPage } from '@shell/api'
import * as z from 'zod'
import { answerMeetingBar, setOverlayConfig } from './config'
import { FloatingRecorder } from './floating-recorder'
import { LiveCaptions } from './live-captions'

export function startOverlays(): Stop {
  const recorder = new FloatingRecorder()
  const captions = new LiveCaptions()
  const isMain = (page: ShellPage) => page === getMainWindow()?.page

  serve(flowOverlays, {
    configure: {
      args: [schemas.config.catch({ enabled: false })],
      // A configuration that the schema rejects arrives here as `{ enabled: false }`. The main
      // window is looked up at each call, so while there is none, no page passes for it.
      run: (page, config) => {
        if (isMain(page)) setOverlayConfig(config)
      },
    },
    meetingBarResolved: {
      args: [z.number(), schemas.meetingBarResolution],
      run: (page, requestId, resolution) => {
        if (isMain(page)) answerMeetingBar(requestId, resolution)
      },
    },
    publish: { args: [schemas.snapshot], run: (page, snapshot) => recorder.publish(page, snapshot) },
    // Reads the property at each call, so a page that asks late gets the snapshot of that moment.
    getSnapshot: () => recorder.snapshot,
    sendCommand: { args: [schemas.command], run: (_, command) => recorder.dispatchRecorderCommand(command) },
    setHeight: { args: [z.number()], run: (page, height) => recorder.setFloatingHeight(page, height) },
    dismiss: (page) => recorder.dismiss(page),
  })
  serve(liveCaptions, {
    publish: {
      args: [captionSchemas.sourceName, captionSchemas.frame.nullable()],
      run: (page, source, frame) => captions.publish(page, source, frame),
    },
    toggle: (page) => captions.toggle(page),
    getState: () => captions.state,
    getFrame: () => captions.frame,
    getSettings: () => captions.settings,
    setSettings: {
      args: [captionSchemas.settings],
      run: (page, settings) => captions.setSettings(settings, page),
    },
    resize: {
      args: [captionSchemas.size],
      // A size sent by another page is dropped without an error.
      run: (page, size) => {
        if (captions.isWindowOf(page)) captions.resize(size)
      },
    },
    close: (page) => {
      if (captions.isWindowOf(page)) captions.close()
    },
    rememberVoice: (page) => {
      if (captions.isWindowOf(page)) captions.rememberVoice()
    },
  })
  return combineStops(recorder.start(), captions.start())
}
