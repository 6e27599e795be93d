/** The version of package.json, put in by the build. */
declare const __APP_VERSION__: string

/** Defined in unit tests only: the folder of their build of the workers. */
declare const __WORKERS_DIR__: string | undefined
