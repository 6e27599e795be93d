export const kitWords = {
  copyButtonTooltip: 'Copy',
  copyButtonCopied: 'Copied',
  copyOptions: 'Copy options',
  copyFormatted: 'Copy with formatting',
  copyAsMarkdown: 'Copy as Markdown',

  languageUnknown: 'Unknown',
  languageAutoShort: 'Auto',

  syncBadgeLocal: 'Local only',
  syncBadgeText: 'Text synced',
  syncBadgeAudio: 'Audio synced',
  syncBadgeEverything: 'Everything synced',
  syncBadgeSyncing: 'Syncing...',
  syncBadgePending: 'Pending sync',
  syncBadgeWaiting: 'Waiting for connection',
  syncBadgeFailed: 'Failed',
}
