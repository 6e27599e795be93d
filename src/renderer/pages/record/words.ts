import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

export const recordWords = defineWords('desktop', {
  ...placeWords.messages,

  comingRecordMeetingTab: 'Meeting',
  comingRecordMeetingTitle: 'Record a meeting',
  comingRecordMeetingBody: 'Both sides of a call will be recorded here, and the words appear as you speak.',
  comingRecordMeetingScreenBody: 'Your call and your screen will be recorded together here.',
  comingRecordLiveTab: 'Captions',
  comingRecordLiveTitle: 'Read what is being said',
  comingRecordLiveBody: 'What your microphone hears will appear here in words, as it is spoken.',
  comingRecordScreenTab: 'Screen',
  comingRecordScreenTitle: 'Record the screen',
  comingRecordScreenBody: 'A screen or a window will be recorded here, with your voice.',
})
