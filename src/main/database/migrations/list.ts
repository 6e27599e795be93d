import type { Migration } from './migration'
import v1 from './versions/001-initial-schema'
import v2 from './versions/002-upload-queue'
import v3 from './versions/003-recording-sessions-status'
import v4 from './versions/004-meeting-sessions-and-notes'
import v5 from './versions/005-calendar-events'
import v6 from './versions/006-blueprint-cache'
import v7 from './versions/007-desktop-settings'
import v8 from './versions/008-cloud-caches'
import v9 from './versions/009-meeting-chat-messages'
import v10 from './versions/010-desktop-settings-defaults'
import v11 from './versions/011-default-language'
import v19 from './versions/019-aec-enabled'
import v22 from './versions/022-aec-algorithm'
import v24 from './versions/024-meeting-save-queue'
import v25 from './versions/025-offline-models-state'
import v26 from './versions/026-desktop-offline-state'
import v27 from './versions/027-offline-pending-sync'
import v28 from './versions/028-local-audio-and-overlays'
import v29 from './versions/029-offline-llm-queue'
import v30 from './versions/030-meeting-save-queue-incremental-multipart'
import v31 from './versions/031-local-enrichment'
import v32 from './versions/032-local-chat'
import v33 from './versions/033-offline-transcribe-queue'
import v34 from './versions/034-local-prompt-cache'
import v35 from './versions/035-offline-pending-sync-translated-to'
import v36 from './versions/036-auto-enrich-cloud-fallback-setting'
import v37 from './versions/037-cloud-sync-queue'
import v38 from './versions/038-default-sync-scope-for-offline'
import v40 from './versions/040-outbound-queue-and-cached-entities'
import v41 from './versions/041-prompt-cache'
import v43 from './versions/043-remove-orphaned-enrichment'
import v49 from './versions/049-offline-pending-sync-enriching'
import v50 from './versions/050-offline-pending-sync-media-owed'
import v51 from './versions/051-offline-transcribe-queue-staging-id'
import v60 from './versions/060-legacy-cache-sweep'
import v61 from './versions/061-cached-transcripts-user-id-scoping'
import v62 from './versions/062-post-processing-queue'
import v63 from './versions/063-offline-auth-resilience-settings'
import v68 from './versions/068-system-events'
import v71 from './versions/071-offline-default-sync-level'
import v72 from './versions/072-upload-queue-is-native-recording'
import v75 from './versions/075-screen-recording-audio-settings'
import v76 from './versions/076-widen-check'
import v77 from './versions/077-show-local-mode'
import v78 from './versions/078-qwen3-use-mmap-auto-repair'
import v79 from './versions/079-qwen3-idle-unload-min'
import v80 from './versions/080-offline-meeting-stt-model'
import v81 from './versions/081-offline-pending-sync-trash'
import v82 from './versions/082-local-voiceprints'
import v83 from './versions/083-local-voice-matches'
import v84 from './versions/084-meeting-save-queue-streaming-session-id'
import v86 from './versions/086-qwen3-load-warmup'
import v87 from './versions/087-llm-context-usage'
import v88 from './versions/088-local-ask'
import v89 from './versions/089-live-dtw-word-timestamps'
import v90 from './versions/090-screen-upload-durability'
import v91 from './versions/091-local-collection-members'
import v92 from './versions/092-offline-sync-video-legs'
import v93 from './versions/093-sync-video-precompress'
import v94 from './versions/094-meeting-notes-line-times'
import v95 from './versions/095-bulk-cloud-sync-items'
import v98 from './versions/098-llm-backend-columns'
import { repairSkippedVersions } from './versions/099-repair-skipped-versions'
import v100 from './versions/100-local-in-person-voices'
import v103 from './versions/103-aec-enabled-default-on'
import v104 from './versions/104-local-translations-per-language'
import v105 from './versions/105-aec-algorithm-speex-default'
import v106 from './versions/106-local-screenshot-text'
import v113 from './versions/113-meeting-save-queue-speaker-names'
import v116 from './versions/116-aec-algorithm-back-to-nlms'
import v117 from './versions/117-local-recording-titles'
import v118 from './versions/118-local-ask-secure-delete'
import v119 from './versions/119-recording-owners'
import v120 from './versions/120-screen-recording-lags'
import v121 from './versions/121-meeting-note-pictures'
import v122 from './versions/122-chat-levels'
import v123 from './versions/123-screen-picture-lag'
import v124 from './versions/124-screen-start-choices'
import v125 from './versions/125-screen-trims'
import v126 from './versions/126-chapters-in-cloud'
import v127 from './versions/127-passages-beside'
import v128 from './versions/128-calendar-series'
import v129 from './versions/129-local-recording-people'
import v130 from './versions/130-former-keys-of-voices'
import v132 from './versions/132-local-speaker-names'
import v133 from './versions/133-former-collections'
import v134 from './versions/134-trim-of-ai-notes'

// biome-ignore format: rows of numbers are easier to check than a column
const BEFORE_REPAIR: Migration[] = [
  v1, v2, v3, v4, v5, v6, v7, v8, v9, v10, v11, v19, v22, v24, v25, v26, v27, v28, v29, v30, v31, v32, v33, v34,
  v35, v36, v37, v38, v40, v41, v43, v49, v50, v51, v60, v61, v62, v63, v68, v71, v72, v75, v76, v77, v78, v79, v80,
  v81, v82, v83, v84, v86, v87, v88, v89, v90, v91, v92, v93, v94, v95, v98,
]

/** In rising order. A number at or below a database's newest version never runs there, so new ones go at the end. */
export const MIGRATIONS: readonly Migration[] = [
  ...BEFORE_REPAIR,
  repairSkippedVersions([91, 94], BEFORE_REPAIR),
  v100,
  v103,
  v104,
  v105,
  v106,
  v113,
  v116,
  v117,
  v118,
  v119,
  v120,
  v121,
  v122,
  v123,
  v124,
  v125,
  v126,
  v127,
  v128,
  v129,
  v130,
  v132,
  v133,
  v134,
]
