import { defineWords } from '@renderer/lib/i18n/define'

export const helpCenterWords = defineWords('desktop', {
  helpCenterTitle: 'Help',
  helpCenterSearch: 'What are you looking for?',
  helpCenterArticleCount: '{count, plural, =0 {No articles} one {# article} other {# articles}}',
  helpCenterPickArticle: 'Pick an article to read it here.',
  helpCenterAllArticles: 'All articles',
  helpCenterFound: '{count, plural, =0 {Nothing found} one {# article found} other {# articles found}}',
  helpCenterNothingFound: 'No article has all of these words. Try fewer, or ask us.',
  helpCenterMinutes: '{count, number} min',
  helpCenterBack: 'All articles',
  helpCenterOutline: 'In this article',
  helpCenterNotFound: 'This article is not here',
  helpCenterNotFoundBody: 'It may have another name by now.',
  helpCenterFailed: 'The articles could not be loaded',
  helpCenterFailedBody: 'You may be offline. Short help for each page is always here.',
  helpCenterShortHelp: 'Open short help',

  helpCenterRate: 'Did this help?',
  helpCenterRateYes: 'Yes',
  helpCenterRateNo: 'No',
  helpCenterRated: 'Thank you.',
  helpCenterRateFailed: 'Your answer was not sent',

  helpCenterAskTitle: 'Not answered here?',
  helpCenterAskBody: 'Write to support, with a screenshot if you like.',
  helpCenterAsk: 'New question',

  helpCategoryGettingStarted: 'Getting started',
  helpCategoryRecording: 'Recording',
  helpCategoryTranscripts: 'Transcripts and notes',
  helpCategoryAsk: 'Ask',
  helpCategoryPeople: 'People and voices',
  helpCategoryLocalMode: 'Local Mode',
  helpCategoryAccount: 'Account and apps',
  helpCategoryOther: 'Other',
})
