/** The request for a rating, which only the build from the Microsoft Store shows. The cloud service decides when. */
import { desktop } from '@renderer/lib/desktop'
import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { useQuery } from '@tanstack/react-query'
import { postReviewOutcome } from './feedback-checkin'

const IS_WINDOWS_STORE_QUERY_KEY = ['app', 'is-windows-store']

/** Given to the build that goes to the Store. */
const STORE_PRODUCT_ID: string = import.meta.env.VITE_STORE_PRODUCT_ID ?? ''

export function rateInStore(): void {
  postReviewOutcome('clicked')
  try {
    window.open(`ms-windows-store://review/?ProductId=${STORE_PRODUCT_ID}`, '_blank')
  } catch (error) {
    console.warn('[StoreReview] the Store could not be opened:', error)
  }
}

export function dismissStoreRating(): void {
  postReviewOutcome('dismissed')
}

/** To the service that is an answer like "Not now", after which it would ask again one day. */
export function refuseStoreRatings(): void {
  localStore.write(refusedKey(), 'true')
  dismissStoreRating()
}

export function hasRefusedStoreRatings(): boolean {
  return localStore.read(refusedKey()) !== null
}

const refusedKey = () => namespacedCacheKey('store-review', 'refused')

/** Undefined until it is known. */
export function useIsWindowsStore(): boolean | undefined {
  return useQuery({
    queryKey: IS_WINDOWS_STORE_QUERY_KEY,
    queryFn: () => desktop.app.isWindowsStore().catch(() => false),
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: Number.POSITIVE_INFINITY,
    retry: false,
  }).data
}
