import { readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import type { MeetingTemplate, TemplateFields, TemplateReply, TemplatesReply } from '@shared/cloud/templates'

export async function listTemplates(): Promise<MeetingTemplate[]> {
  return (await readJsonWithLimit<TemplatesReply>(apiPath`/meeting-templates`)).templates ?? []
}

export async function createTemplate(fields: TemplateFields): Promise<MeetingTemplate> {
  return (await sendJson<TemplateReply>('POST', apiPath`/meeting-templates`, fields)).template
}

export async function updateTemplate(id: string, fields: TemplateFields): Promise<void> {
  await sendJson('PUT', apiPath`/meeting-templates/${id}`, fields)
}

export async function cloneTemplate(id: string): Promise<MeetingTemplate> {
  return (await sendJson<TemplateReply>('POST', apiPath`/meeting-templates/${id}/clone`)).template
}
