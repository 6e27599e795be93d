import { expect, test } from 'vitest'
import { writeOptimistically } from './optimistic'

test.each([
  { meanwhile: null, shown: ['old'] },
  { meanwhile: ['newer'], shown: ['newer'] },
])('after a failed save the field shows $shown', async ({ meanwhile, shown }) => {
  let field = ['old']
  const write = writeOptimistically({
    read: () => field,
    show: (value) => {
      // As the query cache does.
      field = [...value]
    },
    value: ['new'],
    save: () => Promise.reject(new Error('offline')),
  })
  expect(field).toEqual(['new'])
  field = meanwhile ?? field

  await expect(write).rejects.toThrow('offline')
  expect(field).toEqual(shown)
})
