/*
 * Builds the templates that come with the service, in the language of whoever asks. The words
 * stand in one table, and the outlines refer to them by key only. builtInTemplates goes through
 * the outlines and looks up each key, together with the key that has 'Text' added, through the
 * function it is given. Nothing is stored: the list is made anew at each call.
 */
import type { MeetingTemplate } from '@shared/cloud/templates'
import { defineWords, type MessageKey } from '@shared/messages/define'

/** Each name is followed by what the meeting is about, and each heading by what belongs below it. */
export const templateWords = defineWords('template', {
  actionItems: 'Action items',
  actionItemsText: 'Who does what, and by when.',
  decisions: 'Decisions',
  decisionsText: 'What was agreed, and why.',

  teamMeeting: 'Team meeting',
  teamMeetingText: 'A regular meeting in which a team shares news, discusses open questions and decides what is next.',
  updates: 'Updates',
  updatesText: 'What has happened since the last meeting.',
  discussion: 'Discussion',
  discussionText: 'The questions that were raised, and the arguments.',

  oneToOne: 'One-to-one',
  oneToOneText: 'A private conversation between two colleagues about work, obstacles and growth.',
  howThingsAre: 'How things are',
  howThingsAreText: 'What goes well, and what weighs on either person.',
  priorities: 'Priorities',
  prioritiesText: 'What matters most until the next conversation.',
  feedback: 'Feedback',
  feedbackText: 'What each said about the work of the other.',

  standUp: 'Stand-up',
  standUpText: 'A short daily round in which each person reports progress and obstacles.',
  done: 'Done',
  doneText: 'What each person finished.',
  next: 'Next',
  nextText: 'What each person works on now.',
  blockers: 'Blockers',
  blockersText: 'What holds somebody up, and who can help.',

  projectReview: 'Project review',
  projectReviewText: 'A review of how a project stands against its plan.',
  whereWeStand: 'Where we stand',
  whereWeStandText: 'Progress, dates and budget.',
  risks: 'Risks',
  risksText: 'What could go wrong, and what is done about it.',

  customerCall: 'Customer call',
  customerCallText: 'A call with a customer, or with somebody who may become one, about what they need.',
  background: 'Background',
  backgroundText: 'Who they are, and how they work today.',
  needs: 'Needs',
  needsText: 'Their problems and goals, in their own words.',
  concerns: 'Concerns',
  concernsText: 'Their questions and objections, with the answers given.',
  customerNext: 'Next steps',
  customerNextText: 'What each side promised, and by when.',

  interview: 'Job interview',
  interviewText: 'An interview with a candidate. Report what was said, without judging the person.',
  experience: 'Experience',
  experienceText: 'Earlier roles, and the examples that the candidate gave.',
  motivation: 'Motivation',
  motivationText: 'What the candidate is looking for.',
  theirQuestions: 'Their questions',
  theirQuestionsText: 'What the candidate asked, with the answers given.',
  interviewNext: 'Next steps',
  interviewNextText: 'What happens next, and when.',

  retrospective: 'Retrospective',
  retrospectiveText: 'A team looks back on a stretch of work in order to improve the next one.',
  wentWell: 'What went well',
  wentWellText: 'What the team wants to keep.',
  wasHard: 'What was hard',
  wasHardText: 'Problems, and their causes.',
  weChange: 'What we change',
  weChangeText: 'The agreed changes, and who sees to each.',
})

/**
 * The outlines take their keys from here, so a word that is renamed or removed in the table above
 * no longer compiles where an outline still uses it.
 */
type Word = MessageKey<typeof templateWords>
/** A text that has another one to explain it. */
type Explained = { [Key in Word]: `${Key}Text` extends Word ? Key : never }[Word]
/**
 * Looks up a word in one language. The caller chooses the language by the function it passes.
 */
export type TemplateText = (key: Word) => string

/**
 * A template without its wording. What is shown to people as a name or heading stands here as a
 * key, while the other fields are passed on as they are.
 */
interface Outline {
  /** Saved meetings name their template by it, so it never changes. */
  id: string
  /**
   * Has to be a key with a partner, because the lookup of `${name}Text` relies on it. 'updates'
   * qualifies through 'updatesText', but 'updatesText' does not, as there is no 'updatesTextText'.
   */
  name: Explained
  /**
   * Holds a name such as 'Users' or 'Coffee', not an emoji character.
   */
  emoji: string
  /**
   * Passed on untranslated, so it is the same in every language.
   */
  category: string
  /**
   * In the order in which the sections appear. Outlines may share a key: 'decisions' and
   * 'actionItems' occur in several, so new wording for them changes all of these templates.
   */
  sections: Explained[]
}

/**
 * The order here is the order in which the built-in templates are listed. 'customerNext' and
 * 'interviewNext' read the same as headings but are separate keys, since their descriptions
 * differ.
 */
const OUTLINES: Outline[] = [
  {
    id: 'builtin-team-meeting',
    name: 'teamMeeting',
    emoji: 'Users',
    category: 'team',
    sections: ['updates', 'discussion', 'decisions', 'actionItems'],
  },
  {
    id: 'builtin-one-to-one',
    name: 'oneToOne',
    emoji: 'Coffee',
    category: 'people',
    sections: ['howThingsAre', 'priorities', 'feedback', 'actionItems'],
  },
  {
    id: 'builtin-stand-up',
    name: 'standUp',
    emoji: 'Sunrise',
    category: 'team',
    sections: ['done', 'next', 'blockers'],
  },
  {
    id: 'builtin-project-review',
    name: 'projectReview',
    emoji: 'Target',
    category: 'planning',
    sections: ['whereWeStand', 'risks', 'decisions', 'actionItems'],
  },
  {
    id: 'builtin-customer-call',
    name: 'customerCall',
    emoji: 'Handshake',
    category: 'sales',
    sections: ['background', 'needs', 'concerns', 'customerNext'],
  },
  {
    id: 'builtin-interview',
    name: 'interview',
    emoji: 'UserCheck',
    category: 'people',
    sections: ['experience', 'motivation', 'theirQuestions', 'interviewNext'],
  },
  {
    id: 'builtin-retrospective',
    name: 'retrospective',
    emoji: 'RefreshCw',
    category: 'team',
    sections: ['wentWell', 'wasHard', 'weChange'],
  },
]

/**
 * Makes new objects at each call, so a change to a returned template does not reach the outlines.
 * A null user_id and is_builtin tell these templates from those that people have made.
 */
export function builtInTemplates(t: TemplateText): MeetingTemplate[] {
  // `fields` carries id, emoji and category over unchanged. Name and sections are taken out
  // because they are keys that must be looked up first: 'standUp' gives the name 'Stand-up', the
  // context from 'standUpText' and three sections, the first headed 'Done'.
  return OUTLINES.map(({ name, sections, ...fields }) => ({
    ...fields,
    name: t(name),
    meeting_context: t(`${name}Text`),
    sections_json: sections.map((heading) => ({ heading: t(heading), description: t(`${heading}Text`) })),
    user_id: null,
    is_builtin: true,
    is_public: true,
    usage_count: 0,
  }))
}
