export { defineWords, type MessageKey, type Words } from '@shared/messages/define'
