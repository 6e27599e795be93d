/** In bytes; only the figures that the browser gives. */
export interface RendererMemory {
  v8Heap?: number
}

/**
 * The page's own memory, for the log that the main process keeps during a recording. A stock browser tells
 * a page its script heap and nothing of its drawing engine or caches.
 */
export function readRendererMemory(): RendererMemory {
  const heap = (performance as { memory?: { usedJSHeapSize?: number } }).memory?.usedJSHeapSize
  return heap !== undefined && Number.isFinite(heap) && heap >= 0 ? { v8Heap: heap } : {}
}
