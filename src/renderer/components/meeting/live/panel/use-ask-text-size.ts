import { logFailure } from '@renderer/lib/desktop'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { setDesktopSetting, useDesktopSetting } from '@renderer/lib/settings'

/** In pixels. */
const ASK_TEXT_SIZES = [13, 14, 16, 18, 20, 24]
const ASK_TEXT_SIZE_DEFAULT = 16

function askTextSizeSettingKey(userId: string) {
  return `ask_text_size:${userId}` as const
}

export function useAskTextSize() {
  const key = askTextSizeSettingKey(getCurrentUserId() ?? 'signed-out')
  const stored = Number(useDesktopSetting(key))
  const size = ASK_TEXT_SIZES.includes(stored) ? stored : ASK_TEXT_SIZE_DEFAULT
  const smaller = ASK_TEXT_SIZES.findLast((other) => other < size)
  const larger = ASK_TEXT_SIZES.find((other) => other > size)

  function stepTo(next: number | undefined): void {
    if (next) setDesktopSetting(key, `${next}`).catch(logFailure('[Meeting] could not save the text size:'))
  }

  return {
    size,
    canShrink: smaller !== undefined,
    canGrow: larger !== undefined,
    shrink: () => stepTo(smaller),
    grow: () => stepTo(larger),
  }
}
