/** Reading, playing and searching four hours of speech, each beside the browser's own way to do the same. */
import { SECOND } from '@shared/time/durations'
import type { CDPSession, Page } from 'playwright-core'
import { compare, type Figure, median, percentile } from './figures'
import { LONG_DURATION, LONG_WORDS, withLongReader } from './long-reader'
import { inspectPage, readThreadTime } from './page-use'

const ROUNDS = 5
const CLICKS = 15
const FRAMES = 120
/**
 * One pass of 120 frames moves the text by up to 7,200 pixels.
 */
const PIXELS_A_FRAME = 60

/**
 * All parts share one page, and their order matters: measureText leaves the transcript open, where
 * the clicks and the frames find their words and their scroller. The find bar comes last, as it
 * stays open.
 */
export default function (): Promise<Figure[]> {
  return withLongReader({}, async (page) => {
    const devTools = await inspectPage(page)
    return [
      ...(await measureText(page)),
      ...(await measureClicks(page)),
      ...(await measureFrames(page, devTools)),
      await measureFind(page, devTools),
    ]
  })
}

/** From the click on the tab until its text is painted, beside the same text as plain paragraphs. */
async function measureText(page: Page): Promise<Figure[]> {
  // Filled by ours on the side, because compare takes a single number from each run. The trial run
  // before compare is in here too.
  const wholeTimes: number[] = []
  const ours = async () => {
    await page.locator('[data-reader-tab=summary]').click()
    // The old transcript has to be gone first. Otherwise its words would be found at once and
    // nothing would be timed.
    await page.locator('[data-reader-transcript]').waitFor({ state: 'detached' })
    const { shown, whole } = await page.evaluate(async () => {
      const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
      await new Promise((resolve) => requestIdleCallback(resolve))
      const start = performance.now()
      // What a press does: the tab opens as soon as it has the focus.
      document.querySelector<HTMLElement>('[data-reader-tab=transcript]')?.focus()
      // The first word is enough for the time until the text is shown. The loop further down goes
      // on until the transcript is no longer busy, which gives the longer time.
      while (!document.querySelector('[data-reader-word]')) await new Promise((resolve) => setTimeout(resolve))
      await painted()
      const shown = performance.now() - start
      while (!document.querySelector('[data-reader-transcript][aria-busy=false]')) await painted()
      return { shown, whole: performance.now() - start }
    })
    wholeTimes.push(whole)
    return shown
  }
  const baseline = () =>
    page.evaluate(async () => {
      // Needs the transcript that ours leaves open. The texts are gathered before the clock
      // starts, so that reading them does not count against the bare page.
      const texts = Array.from(document.querySelectorAll('[data-reader-paragraph] p'), (each) => each.textContent ?? '')
      await new Promise((resolve) => requestIdleCallback(resolve))
      const start = performance.now()
      const bare = document.createElement('div')
      bare.style.cssText = 'position: fixed; inset: 0; overflow: auto; background: white; font-size: 16px'
      bare.append(...texts.map((text) => Object.assign(document.createElement('p'), { textContent: text })))
      document.body.append(bare)
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
      const time = performance.now() - start
      bare.remove()
      return time
    })
  // Its time stays out of the ratio. It also makes sure that the paragraphs are on the page,
  // whichever side compare runs first.
  await ours()
  const text = await compare(ROUNDS, ours, baseline)
  return [
    {
      name: 'the text of 45,000 words on screen, beside a bare page',
      value: text.ratio,
      unit: '×',
      atMost: 1.5,
      detail: `${text.ours.toFixed(0)} ms and ${text.baseline.toFixed(0)} ms`,
    },
    { name: 'until every word can be clicked', value: median(wholeTimes), unit: 'ms' },
  ]
}

/** From the click until the sound runs, beside an audio element of the same file. */
async function measureClicks(page: Page): Promise<Figure[]> {
  await page.evaluate(async () => {
    const media = document.querySelector('audio')
    // Each evaluate runs a function of its own in the page, so the element is kept on the global
    // object for the later ones.
    Object.assign(globalThis, { bareAudio: new Audio(media?.src) })
    // Without this wait the first seek would also include loading the file's header.
    await new Promise((resolve) => bareAudio.addEventListener('loadedmetadata', resolve, { once: true }))
  })
  let click = 0
  // The first call gives word 1009, the second 2018, and the remainder keeps the index below
  // LONG_WORDS. Both sides draw from the same counter, so they jump through the whole recording
  // instead of returning to one place.
  const wordAt = () => (++click * 1009) % LONG_WORDS
  const ours = () =>
    page.evaluate(async (index) => {
      const media = document.querySelector('audio') as HTMLAudioElement
      const word = document.querySelectorAll<HTMLElement>('[data-reader-word]')[index] as HTMLElement
      media.pause()
      await new Promise((resolve) => requestIdleCallback(resolve))
      // Listens before the click, so that the event cannot be missed.
      const runs = new Promise((resolve) => media.addEventListener('playing', resolve, { once: true }))
      const start = performance.now()
      word.click()
      await runs
      return performance.now() - start
    }, wordAt())
  // The word's number becomes a time as if all words were equally long: one from the middle of the
  // text gives half of LONG_DURATION.
  const baseline = () =>
    page.evaluate(
      async (time) => {
        bareAudio.pause()
        await new Promise((resolve) => requestIdleCallback(resolve))
        const runs = new Promise((resolve) => bareAudio.addEventListener('playing', resolve, { once: true }))
        const start = performance.now()
        bareAudio.currentTime = time
        void bareAudio.play()
        await runs
        const took = performance.now() - start
        // Silent again before the other side is measured, and after the time was taken, so that
        // pausing does not count.
        bareAudio.pause()
        return took
      },
      (wordAt() * LONG_DURATION) / LONG_WORDS,
    )
  const seek = await compare(CLICKS, ours, baseline)
  return [
    {
      name: 'a click on a word until it plays, beside a bare audio element',
      value: seek.ratio,
      unit: '×',
      atMost: 1.2,
      detail: `${seek.ours.toFixed(1)} ms and ${seek.baseline.toFixed(1)} ms`,
    },
  ]
}

/** Beside frames at rest, in turn: on a busy computer those are late too. */
async function measureFrames(page: Page, devTools: CDPSession): Promise<Figure[]> {
  // The promise of play is handed back, so evaluate returns once the sound has begun.
  const setPlaying = (isPlaying: boolean) =>
    page.evaluate((isPlaying) => {
      const media = document.querySelector('audio')
      return isPlaying ? media?.play() : media?.pause()
    }, isPlaying)
  const atRest = () => slowFrame(page, 0)
  // The last click on a word may have left the sound running, and a frame at rest must have none.
  await setPlaying(false)
  const scrolling = await compare(ROUNDS, () => slowFrame(page, PIXELS_A_FRAME), atRest)
  // A pass of its own, because the thread time around compare would include the frames at rest.
  // 240 ms over 120 frames would be 2 ms for each.
  const cpuBefore = await readThreadTime(devTools)
  await slowFrame(page, PIXELS_A_FRAME)
  const cpuPerFrame = ((await readThreadTime(devTools)) - cpuBefore) / FRAMES
  const whilePlaying = async () => {
    await setPlaying(true)
    // The text first goes to the spoken line.
    await page.waitForTimeout(SECOND)
    const frame = await slowFrame(page, 0)
    await setPlaying(false)
    return frame
  }
  const playing = await compare(ROUNDS, whilePlaying, atRest)

  await setPlaying(true)
  // The function is sent to the page as text, so it can use nothing from this module.
  const { words, attributes, others } = await page.evaluate(countMarkChanges)
  await setPlaying(false)
  return [
    {
      name: 'a frame while scrolling, 19 of 20, beside one at rest',
      value: scrolling.ratio,
      unit: '×',
      atMost: 1.2,
      detail: `${scrolling.ours.toFixed(1)} ms and ${scrolling.baseline.toFixed(1)} ms; ${cpuPerFrame.toFixed(1)} ms of work`,
    },
    { name: 'a frame while playing, 19 of 20, beside one at rest', value: playing.ratio, unit: '×', atMost: 1.2 },
    {
      name: 'changes to the text for each spoken word',
      value: attributes / words,
      unit: 'attributes',
      atMost: 4,
      detail: `${words} words were marked`,
    },
    { name: 'words and lines drawn again while playing', value: others, unit: '', atMost: 0 },
  ]
}

/** How long 19 of 20 frames take at most. */
async function slowFrame(page: Page, step: number): Promise<number> {
  const times = await page.locator('[data-reader-transcript-scroll]').evaluate(
    async (scroller, { step, count }) => {
      const times: number[] = []
      let last = await new Promise(requestAnimationFrame)
      for (let frame = 0; frame < count; frame++) {
        scroller.scrollTop += step
        const now = await new Promise(requestAnimationFrame)
        times.push(now - last)
        last = now
      }
      return times
    },
    { step, count: FRAMES },
  )
  // Of 120 frames, about 6 may take longer than the result.
  return percentile(times, 0.95)
}

/** For four seconds. */
async function countMarkChanges() {
  const counts = { words: 0, attributes: 0, others: 0 }
  const observer = new MutationObserver((records) => {
    for (const { type, attributeName, target } of records) {
      // Nodes that come or go and text that changes mean that something was drawn again. The
      // figure for these allows none.
      if (type !== 'attributes') counts.others++
      else counts.attributes++
      // A word counts when it has received the mark, not when it has lost it. Both are changes of
      // an attribute, so moving the mark from one word to the next makes one word and two
      // attributes.
      if (attributeName === 'data-reader-word-active' && (target as Element).hasAttribute(attributeName)) counts.words++
    }
  })
  const transcript = document.querySelector('[data-reader-transcript]') as Element
  observer.observe(transcript, { subtree: true, childList: true, characterData: true, attributes: true })
  await new Promise((resolve) => setTimeout(resolve, 4000))
  observer.disconnect()
  return counts
}

/** From a key until the frame after its matches are marked. */
async function measureFind(page: Page, devTools: CDPSession): Promise<Figure> {
  await page.keyboard.press('Control+h')
  await page.locator('[data-find-replace-bar] input').first().waitFor()
  const cpuBefore = await readThreadTime(devTools)
  const times = await page.evaluate(async () => {
    const input = document.querySelector('[data-find-replace-bar] input') as HTMLInputElement
    // A framework may put its own setter on the element to follow the value. The prototype's
    // setter goes past it, so that the event afterwards is taken for a real change.
    const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set
    const times: number[] = []
    // Each text is typed letter by letter from an empty start, which makes 13 + 11 + 16 + 17 = 57
    // keys.
    for (const text of ['the carpenter', 'railing and', 'jon will ask him', 'a drawing of both']) {
      for (let length = 1; length <= text.length; length++) {
        const marked = CSS.highlights.get('reader-find')
        await new Promise((resolve) => requestIdleCallback(resolve))
        const start = performance.now()
        setValue?.call(input, text.slice(0, length))
        input.dispatchEvent(new Event('input', { bubbles: true }))
        // Compares the object, not its ranges: the loop ends when another highlight is registered
        // under the name, or the old one is removed. Matches changed within the same object would
        // leave it waiting forever.
        while (CSS.highlights.get('reader-find') === marked) await new Promise((resolve) => setTimeout(resolve))
        await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
        times.push(performance.now() - start)
      }
    }
    return times
  })
  // Covers everything the thread did during the loop, also between the keys: 1,140 ms over 57 keys
  // would be 20 ms.
  const cpuPerKey = ((await readThreadTime(devTools)) - cpuBefore) / times.length
  const detail = `median ${median(times).toFixed(0)} ms; ${cpuPerKey.toFixed(0)} ms of work`
  return { name: 'a key in the find field, 19 of 20', value: percentile(times, 0.95), unit: 'ms', atMost: 50, detail }
}

declare global {
  // It has to be var: let and const would not become properties of globalThis.
  var bareAudio: HTMLAudioElement
}
