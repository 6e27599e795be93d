import type { MeetingTemplate } from '@shared/cloud/templates'

const ACTION_ITEMS = { 'Action items': 'Who does what, and by when.' }

/** Saved meetings name their template by its id, so the ids never change. */
const OUTLINES = [
  {
    id: 'builtin-team-meeting',
    name: 'Team meeting',
    emoji: 'Users',
    category: 'team',
    meeting_context:
      'A regular meeting in which a team shares news, discusses open questions and decides what is next.',
    sections: {
      Updates: 'What has happened since the last meeting.',
      Discussion: 'The questions that were raised, and the arguments.',
      Decisions: 'What was agreed, and why.',
      ...ACTION_ITEMS,
    },
  },
  {
    id: 'builtin-one-to-one',
    name: 'One-to-one',
    emoji: 'Coffee',
    category: 'people',
    meeting_context: 'A private conversation between two colleagues about work, obstacles and growth.',
    sections: {
      'How things are': 'What goes well, and what weighs on either person.',
      Priorities: 'What matters most until the next conversation.',
      Feedback: 'What each said about the work of the other.',
      ...ACTION_ITEMS,
    },
  },
  {
    id: 'builtin-stand-up',
    name: 'Stand-up',
    emoji: 'Sunrise',
    category: 'team',
    meeting_context: 'A short daily round in which each person reports progress and obstacles.',
    sections: {
      Done: 'What each person finished.',
      Next: 'What each person works on now.',
      Blockers: 'What holds somebody up, and who can help.',
    },
  },
  {
    id: 'builtin-project-review',
    name: 'Project review',
    emoji: 'Target',
    category: 'planning',
    meeting_context: 'A review of how a project stands against its plan.',
    sections: {
      'Where we stand': 'Progress, dates and budget.',
      Risks: 'What could go wrong, and what is done about it.',
      Decisions: 'What was agreed, and why.',
      ...ACTION_ITEMS,
    },
  },
  {
    id: 'builtin-customer-call',
    name: 'Customer call',
    emoji: 'Handshake',
    category: 'sales',
    meeting_context: 'A call with a customer, or with somebody who may become one, about what they need.',
    sections: {
      Background: 'Who they are, and how they work today.',
      Needs: 'Their problems and goals, in their own words.',
      Concerns: 'Their questions and objections, with the answers given.',
      'Next steps': 'What each side promised, and by when.',
    },
  },
  {
    id: 'builtin-interview',
    name: 'Job interview',
    emoji: 'UserCheck',
    category: 'people',
    meeting_context: 'An interview with a candidate. Report what was said, without judging the person.',
    sections: {
      Experience: 'Earlier roles, and the examples that the candidate gave.',
      Motivation: 'What the candidate is looking for.',
      'Their questions': 'What the candidate asked, with the answers given.',
      'Next steps': 'What happens next, and when.',
    },
  },
  {
    id: 'builtin-retrospective',
    name: 'Retrospective',
    emoji: 'RefreshCw',
    category: 'team',
    meeting_context: 'A team looks back on a stretch of work in order to improve the next one.',
    sections: {
      'What went well': 'What the team wants to keep.',
      'What was hard': 'Problems, and their causes.',
      'What we change': 'The agreed changes, and who sees to each.',
    },
  },
]

export const BUILT_IN_TEMPLATES: MeetingTemplate[] = OUTLINES.map(({ sections, ...fields }) => ({
  ...fields,
  sections_json: Object.entries(sections).map(([heading, description]) => ({ heading, description })),
  user_id: null,
  is_builtin: true,
  is_public: true,
  usage_count: 0,
}))
