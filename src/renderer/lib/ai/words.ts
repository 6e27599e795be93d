/*
 * Defines two groups of interface texts, each under keys that code uses in place of the text. The
 * model picker looks up its row labels, descriptions and group names in the first group, so those
 * keys must match the ones its rows carry.
 */
import { defineWords } from '@renderer/lib/i18n/define'

export const modelWords = defineWords('desktop', {
  meetingAiModel: 'AI model',
  meetingAiModelChosen: 'AI model: {name}',
  meetingAiDefaultModel: 'Default',
  meetingAiLocalAuto: 'This computer',
  meetingAiLocalAutoDetail: 'The largest language model that you have downloaded',
  meetingAiLocalGroup: 'On-device',

  aiChatTierFast: 'Fast',
  aiChatTierThorough: 'Thorough',

  aiChatLoadFailed: 'Your chats could not be loaded.',
  aiChatDeleteFailed: 'The chat was not deleted.',
})

/**
 * One label for each prompt category; the key carries the category's name after a common prefix.
 */
export const promptCategoryWords = defineWords('desktop', {
  promptCategoryAnalysis: 'Analysis',
  promptCategoryWriting: 'Writing',
  promptCategoryExplanation: 'Explanation',
  promptCategoryTransformation: 'Transformation',
  promptCategoryExtraction: 'Extraction',
  promptCategoryStrategy: 'Strategy',
  promptCategoryTechnical: 'Technical',
  promptCategoryCreative: 'Creative',
  promptCategoryResearch: 'Research',
  promptCategoryReview: 'Review',
  promptCategoryOther: 'Other',
})
