/*
 * Holds the general messages for sharing requests that fail without a reason from the service.
 */
import { defineWords } from '@renderer/lib/i18n/define'

export const sharingRequestWords = defineWords('desktop', {
  shareModalLoadFailed: 'Failed to load sharing settings',
  shareModalLinkUpdateFailed: 'The link was not changed',
  shareModalInviteFailed: 'Failed to send invites',
  shareModalRevokeFailed: 'Failed to revoke access',
})
