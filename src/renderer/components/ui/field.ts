/** The box of every field. Fields show their focus as a border, not as a ring. */
export const FIELD_CLASSES = [
  'w-full min-w-0 rounded-control bg-card px-3 text-tx text-ui outline-hidden transition-shadow placeholder:text-tx3',
  'inset-ring inset-ring-line2 hover:not-focus:not-disabled:not-aria-invalid:inset-ring-tx3',
  'focus:inset-ring-[1.5px] focus:inset-ring-acctx focus:ring-3 focus:ring-accbg',
  'aria-invalid:inset-ring-[1.5px] aria-invalid:inset-ring-bad aria-invalid:focus:ring-badbg',
  'disabled:cursor-not-allowed disabled:opacity-50',
]
