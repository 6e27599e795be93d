/** The request for a rating, which only the build from the Microsoft Store shows. The cloud service decides when. */
import { postReviewOutcome } from './requests'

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
