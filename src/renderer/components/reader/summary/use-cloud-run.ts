import { useIsMutating, useMutation, useQueryClient } from '@tanstack/react-query'

/**
 * For a request that takes the cloud minutes: it runs once at a time, and whoever leaves the recording and comes back
 * finds it still running. `run` must not reject.
 */
export function useCloudRun<Choice = void>(
  mutationKey: readonly string[],
  run: (choice?: Choice) => Promise<void>,
): [start: (choice?: Choice) => Promise<void>, isRunning: boolean] {
  const queries = useQueryClient()
  const isRunning = useIsMutating({ mutationKey }) > 0
  const { mutateAsync } = useMutation({ mutationKey, mutationFn: run })
  const start = async (choice?: Choice) => {
    if (queries.isMutating({ mutationKey }) === 0) await mutateAsync(choice)
  }
  return [start, isRunning]
}
