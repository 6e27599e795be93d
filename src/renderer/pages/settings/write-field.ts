import { writeOptimistically } from '@renderer/lib/optimistic'
import { queryClient } from '@renderer/lib/query-client'
import type { QueryKey } from '@tanstack/react-query'

/** Shows one field of a cached record at once and saves it. A failure takes back that field alone, and rejects. */
export function writeField<Fields extends object, Field extends keyof Fields>(
  queryKey: QueryKey,
  field: Field,
  value: Fields[Field],
  save: (change: Partial<Fields>) => Promise<Fields>,
): Promise<Fields> {
  // A read that is still on its way would bring the older value back.
  void queryClient.cancelQueries({ queryKey })
  return writeOptimistically({
    value: value as Fields[Field] | undefined,
    read: () => queryClient.getQueryData<Fields>(queryKey)?.[field],
    show: (shown) => queryClient.setQueryData<Fields>(queryKey, (fields) => fields && { ...fields, [field]: shown }),
    save: () => save({ [field]: value } as unknown as Partial<Fields>),
  })
}
