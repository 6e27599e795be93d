/*
 * Joins the separate areas into the one `offline` object, each under its own key. The areas are
 * nested and not spread, so member names that several of them share, such as `syncPulled`,
 * `upsert` or `onProgress`, don't overwrite each other. Two requests that belong to no area are
 * declared here directly. `chat`, `folders` and `prompts` all come from `outbound`.
 */
import type { FastModeDefault } from '@shared/models/fast-mode'
import { request } from '../../operations'
import { offlineAskAll } from './ask-all'
import { offlineAutoEngine } from './auto-engine'
import { offlineChapters } from './chapters'
import { offlineCloudImprove } from './cloud-improve'
import { offlineEnrichment } from './enrichment'
import { offlineFts } from './fts'
import { offlineGpu } from './gpu'
import { offlineHardware } from './hardware'
import { offlineHub } from './hub'
import { offlineLocalWork } from './local-work'
import { offlineMedia } from './media'
import { offlineModels } from './models'
import { offlineModelsFolder } from './models-folder'
import { offlineChat, offlineFolders, offlinePrompts } from './outbound'
import { offlineQueue } from './queue'
import { offlineRedo } from './redo'
import { offlineSpeakers } from './speakers'
import { offlineStreaming } from './streaming'
import { offlineSync } from './sync'
import { offlineTranscribe } from './transcribe'
import { offlineTrim } from './trim'
import { offlineVoice } from './voice'

/**
 * A caller's path follows these keys, not the channel strings: `offline.localWork.snapshot` is
 * declared on `offline:local-work:snapshot`. Renaming a key therefore changes the path for callers
 * and leaves the channel as it was.
 */
export const offline = {
  fastModeDefault: request<() => FastModeDefault>('offline:fast-mode-default'),
  readState: request<() => { lastHealthCheckOkAt: number | null }>('offline:state:read'),
  askAll: offlineAskAll,
  autoEngine: offlineAutoEngine,
  chapters: offlineChapters,
  chat: offlineChat,
  cloudImprove: offlineCloudImprove,
  enrichment: offlineEnrichment,
  folders: offlineFolders,
  fts: offlineFts,
  gpu: offlineGpu,
  hardware: offlineHardware,
  hub: offlineHub,
  localWork: offlineLocalWork,
  media: offlineMedia,
  models: offlineModels,
  modelsFolder: offlineModelsFolder,
  prompts: offlinePrompts,
  queue: offlineQueue,
  redo: offlineRedo,
  speakers: offlineSpeakers,
  streaming: offlineStreaming,
  sync: offlineSync,
  transcribe: offlineTranscribe,
  trim: offlineTrim,
  voice: offlineVoice,
}
