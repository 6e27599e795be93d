/** Defined in tests only: the folder of their build of the workers. */
declare const __WORKERS_DIR__: string | undefined
