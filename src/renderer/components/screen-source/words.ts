import { defineWords } from '@renderer/lib/i18n/define'

export const screenSourceWords = defineWords('desktop', {
  screenPickerTitle: 'Choose what to record',
  screenPickerSearch: 'Search',
  screenPickerRefresh: 'Look again',
  screenPickerScreens: 'Screens',
  screenPickerCard: 'With the small card that Quorvel shows while it is minimised.',
  screenPickerWindows: 'Windows',
  screenPickerNoneFits: 'Nothing has that name',
  screenPickerNone: 'No screen or window was found',
  screenPickerNoneBody: 'Open the window that you want to record, then look again.',
  screenPickerFailed: 'The screens and windows could not be listed',
  screenPickerPicked: 'Chosen',
})
