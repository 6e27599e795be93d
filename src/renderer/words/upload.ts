export const upload = {
  autoDetect: 'Auto-detect',
}
