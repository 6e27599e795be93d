import { calendarWords } from '@renderer/lib/calendar/words'
import { defineWords } from '@renderer/lib/i18n/define'

export const connectedWords = defineWords('desktop', {
  ...calendarWords.messages,

  integrationsCalendars: 'Calendars',
  integrationsCalendarsNote: 'Your meetings stand in the calendar, and can be recorded by themselves.',
  integrationsUnavailable: 'What is connected could not be read. You may be offline.',
  integrationsConnected: 'Connected',
  integrationsExpired: 'No longer connected',
  integrationsConnect: 'Connect',
  integrationsDisconnect: 'Disconnect',

  integrationsStorage: 'Cloud storage',
  integrationsStorageNote: 'Files that lie there can be transcribed without downloading them first.',
  integrationsNoAuthUrl: 'The page to connect could not be opened.',
  integrationsStartConnectionFailed: 'The service refused that for now. Try again later.',
  integrationsConnectFailed: 'That did not work. Check your connection, then try again.',

  integrationsKeys: 'API keys',
  integrationsKeysNote: 'With a key, another program can read the recordings in your account. It changes nothing.',
  integrationsKeyCreate: 'Create a key',
  integrationsKeyNone: 'There is no key yet.',
  integrationsKeyName: 'What is it for?',
  integrationsKeyNamePlaceholder: 'Such as the name of the program',
  integrationsKeyNameRequired: 'Give the key a name.',
  integrationsKeyCreated: 'The key is ready',
  integrationsKeyNew: 'Your new key',
  integrationsKeyOnce: 'Copy it now. It is not shown again.',
  integrationsKeyDone: 'Done',
  integrationsKeyUnused: 'Created {date}, not used yet',
  integrationsKeyUsed: 'Last used {date}',
  integrationsKeyRevoke: 'Revoke',
  integrationsKeyRevokeQuestion: 'Revoke “{name}”?',
  integrationsKeyRevokeBody: 'Programs that use it can no longer read your recordings.',
  integrationsKeyRevoked: 'The key no longer works',

  integrationsAiApps: 'AI apps',
  integrationsAiAppsNote:
    'Claude, ChatGPT and other AI apps can read your recordings at this address, with an API key.',
  integrationsAiAppsHere: 'Your account is kept on this computer, so only apps on this computer reach it.',
  integrationsAiAppsCopy: 'Copy the address',
  integrationsAiAppsHelp: 'How to add it',
})
