import { render } from '@test/pages/render'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { handleMarkdownShortcut } from './shortcuts'

function Editor({ text }: { text: string }) {
  const [value, setValue] = useState(text)
  return (
    <textarea
      value={value}
      onChange={(event) => setValue(event.target.value)}
      onKeyDown={(event) => handleMarkdownShortcut(event, value, setValue)}
    />
  )
}

// Brackets mark the selection.
test.each([
  ['a [word] b', '{Control>}b{/Control}', 'a **word[]** b'],
  ['a **[word]** b', '{Meta>}B{/Meta}', 'a word[] b'],
  ['a []', '{Control>}i{/Control}', 'a *[]*'],
  ['[a] b', '{Control>}b{/Control}c', '**ac[]** b'],
  ['a [] c', 'b', 'a b[] c'],
  ['a [word]', '{Control>}m{/Control}', 'a [word]'],
])('%s with %s becomes %s', async (before, keys, after) => {
  render(<Editor text={before.replace(/[[\]]/g, '')} />)
  const field = page.getByRole('textbox').element() as HTMLTextAreaElement
  field.focus()
  field.setSelectionRange(before.indexOf('['), before.indexOf(']') - 1)
  await userEvent.keyboard(keys)

  const marked = ({ value, selectionStart: start, selectionEnd: end }: HTMLTextAreaElement) =>
    `${value.slice(0, start)}[${value.slice(start, end)}]${value.slice(end)}`
  expect(marked(field)).toBe(after)
})
