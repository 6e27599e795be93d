export interface TemplateSection {
  heading: string
  /** What belongs under the heading. */
  description: string
}

/** What a person can change of a template. */
export interface TemplateFields {
  name: string
  /** An emoji, or the key of one of the application's icons. */
  emoji: string | null
  category: string
  /** Tells the language model what kind of meeting it is. */
  meeting_context: string
  sections_json: TemplateSection[]
}

/** An outline for the notes of one kind of meeting, also called a blueprint. */
export interface MeetingTemplate extends TemplateFields {
  id: string
  /** Null for one that comes with the service. */
  user_id: string | null
  is_builtin: boolean
  is_public: boolean
  usage_count: number
}

export const TEMPLATE_LIMITS = { name: 200, text: 4000, sections: 50 }

export interface TemplatesReply {
  templates?: MeetingTemplate[]
}

export interface TemplateReply {
  template: MeetingTemplate
}
