/** The log of the main process. `diagnostics/main-log.ts` sends it, redacted, to `logs/main.log`. */
export * from '@node/log'
