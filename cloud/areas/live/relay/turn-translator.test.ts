import type { TurnFrame } from '@shared/cloud/relay'
import { expect, test } from 'vitest'
import { TurnTranslator } from './turn-translator'

test('what is in the target language already is not translated, and takes no place of a waiting turn', async () => {
  const sent: (number | undefined)[] = []
  const write = async () => '{"translations": [{"index": 0, "speaker": "A", "translated_text": "Good morning"}]}'
  const translator = new TurnTranslator(
    { write },
    () => 'en',
    ({ turn_order }) => sent.push(turn_order),
  )
  for (const [turn_order, language] of ['de', 'de', 'en', 'en', 'en', null].entries()) {
    const turn: TurnFrame = {
      type: 'Turn',
      turn_order,
      end_of_turn: true,
      turn_is_formatted: true,
      transcript: 'Morning',
      words: [],
    }
    translator.add(turn, language)
  }
  await expect.poll(() => sent).toEqual([0, 1, 5])
})
