export { EnhancedNotesEditor } from './EnhancedNotesEditor'
export { MeetingNotesEditor } from './MeetingNotesEditor'
