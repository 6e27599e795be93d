/*
 * Renders nothing and works through effects and subscriptions. It sends the main process one
 * configuration, made of translated labels and of colours read from the page's styles, and sends
 * it again when the language or the look changes. Apart from that, it answers requests for the
 * meeting bar by a lookup that uses the query client. Failures on either path are logged.
 */
import type { OverlayConfig } from '@bridge/namespaces/flow-overlays'
import { currentLook, LOOK_ATTRIBUTE } from '@renderer/lib/appearance'
import { resolveMeetingBarNow } from '@renderer/lib/calendar/meeting-bar'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { type Translator, useT } from '@renderer/lib/i18n'
import { usePublishMainStrings } from '@renderer/lib/i18n/main-strings'
import { useSubscription } from '@renderer/lib/use-subscription'
import { DEFAULT_OVERLAY_PALETTE, type OverlayPalette, PALETTE_KEYS } from '@shared/overlays/config'
import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useSyncExternalStore } from 'react'
import { overlayWords } from '../words'

/** Gives the main process the words and colours of what it draws itself, and answers what it asks about a call. */
export default function OverlayHost(): null {
  const words = useT(overlayWords)
  const look = useCurrentLook()
  const queries = useQueryClient()
  usePublishMainStrings()

  // biome-ignore lint/correctness/useExhaustiveDependencies: `words` is new at each render, and the palette is read from the look
  useEffect(() => {
    // The colours are read when the effect runs, after the look has changed, so they belong to the
    // new look. Labels and palette travel together, so a change of either sends the whole
    // configuration.
    const sent = desktop.flowOverlays.configure(buildOverlayConfig(words, readOverlayPalette()))
    sent.catch(logFailure('[FlowOverlays] the configuration was not sent:'))
  }, [words.t, words.locale, look])

  // The request id goes back with the answer, so lookups that overlap may finish in any order. The
  // lookup has a catch of its own, so its failure is logged apart from a failure to send the
  // answer.
  useSubscription(desktop.flowOverlays.onResolveMeetingBar, async ({ requestId }) => {
    const answer = await resolveMeetingBarNow(queries).catch(logFailure('[FlowOverlays] meeting bar lookup failed:'))
    desktop.flowOverlays
      .meetingBarResolved(requestId, answer)
      .catch(logFailure('[FlowOverlays] the meeting bar was not answered:'))
  })
  return null
}

/** A `{name}` that gets no value stays for the main process to fill. */
function buildOverlayConfig(
  { t, locale }: Pick<Translator<typeof overlayWords>, 't' | 'locale'>,
  palette: OverlayPalette,
): OverlayConfig {
  return {
    enabled: true,
    locale,
    palette,
    labels: {
      bar: {
        titleWithEvent: t('v2OverlayBarTitle'),
        titlePlatformOnly: t('v2OverlayBarPlatformOnly'),
        fromCalendar: t('v2OverlayBarFromCalendar'),
        fromCalendarFilesInto: t('v2OverlayBarFilesInto'),
        notOnCalendar: t('v2OverlayBarNotOnCalendar'),
        record: t('v2OverlayBarRecord'),
        dismiss: t('v2OverlayBarDismiss'),
      },
      tray: {
        show: t('v2OverlayTrayShow'),
        stopWithTime: t('v2OverlayTrayStopTime'),
        stop: t('meetingControlsStopRecording'),
        record: t('recordStartRecording'),
        upNext: t('v2OverlayTrayUpNext'),
        noUpcoming: t('v2OverlayTrayNoUpcoming'),
        quickNote: t('v2OverlayTrayQuickNote'),
        settings: t('v2ShellSettings'),
        checkUpdates: t('v2OverlayTrayCheckUpdates'),
        about: t('aboutTitle'),
        quit: t('v2OverlayTrayQuit'),
        back: t('navBack'),
        forward: t('navForward'),
        resetWindowSize: t('windowResetSize'),
      },
    },
  }
}

/**
 * Reads each palette key from the root element's custom property of that name, so the key 'x'
 * comes from '--qv-x'. A property that is not set reads as an empty string, not null, which is why
 * the default is chosen with || after trimming.
 */
function readOverlayPalette(): OverlayPalette {
  const style = getComputedStyle(document.documentElement)
  const read = PALETTE_KEYS.map((key) => {
    return [key, style.getPropertyValue(`--qv-${key}`).trim() || DEFAULT_OVERLAY_PALETTE[key]]
  })
  return Object.fromEntries(read) as OverlayPalette
}

/**
 * Renders again when the look differs from the one last read; a mutation that leaves it the same
 * causes no render.
 */
function useCurrentLook() {
  return useSyncExternalStore(followLook, currentLook)
}

/**
 * Stands outside the component so that its identity is stable. A function made during render would
 * disconnect and observe anew after each one.
 */
function followLook(onChange: () => void): () => void {
  const observer = new MutationObserver(onChange)
  // The filter limits the observer to the look attribute, so other changes to the root element do
  // not wake it.
  observer.observe(document.documentElement, { attributeFilter: [LOOK_ATTRIBUTE] })
  return () => observer.disconnect()
}
