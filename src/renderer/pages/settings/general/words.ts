import { defineWords } from '@renderer/lib/i18n/define'

export const generalWords = defineWords('desktop', {
  settingsStartupTitle: 'Starting Quorvel',
  settingsStartupDesc: 'What happens when this computer starts, and when Quorvel does.',
  settingsLaunchOnStartup: 'Start with this computer',
  settingsLaunchOnStartupDesc: 'Quorvel opens by itself when you sign in to the computer.',
  settingsLaunchOnStartupFailed: 'This computer did not take the change',
  settingsStartMinimized: 'Start in the background',
  settingsStartMinimizedDesc: 'The window stays closed until you open it from the tray.',
  windowSize: 'Size of the window',
  windowResetSizeDesc: 'Puts the window back into the middle of the screen, as large as on the first day.',
  windowResetSizeButton: 'Reset',
  windowResetSizeFailed: 'The window kept its size. Try again.',
})

export const accountCardWords = defineWords('account', {
  account: 'Account',
  accountPicture: 'Picture',
  accountPictureNote: 'People you share with see it.',
  accountPictureChoose: 'Choose a picture',
  accountPictureUnreadable: 'This picture cannot be read. Choose a PNG, JPEG or WebP file.',
  accountAvatarUpdated: 'Your picture is changed',

  accountName: 'Name',
  accountNameNote: 'As others see it.',
  accountNameSave: 'Save',
  accountNameUpdated: 'Your name is changed',

  accountPassword: 'Password',
  accountPasswordNote: 'After a change, your other devices have to sign in again.',
  accountPasswordChange: 'Change password',
  accountPasswordNew: 'New password',
  accountPasswordRepeat: 'Repeat the new password',
  accountPasswordTooShort: 'It needs at least {count} characters.',
  accountPasswordUpdated: 'Your password is changed',

  accountDelete: 'Delete account',
  accountDeleteNote: 'With everything that the cloud keeps for you.',
  accountDeleteButton: 'Delete account',
  accountDeleteTitle: 'Delete your account?',
  accountDeleteBody:
    'Your recordings, notes, people and chats in the cloud are deleted at once. Nobody can bring them back.',
  accountDeleteLocal:
    '{count, plural, one {One recording on this computer belongs to this account. Its file stays, but Quorvel will not show it any more.} other {# recordings on this computer belong to this account. Their files stay, but Quorvel will not show them any more.}} Export what you need first.',
  accountDeleteConfirm: 'Type {word} to confirm',
  accountDeleted: 'Your account is deleted',
})
