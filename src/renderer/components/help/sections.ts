/** The help of each part of the application. Its texts are made when they are drawn, in the language of that moment. */

import type { PageAccent } from '@renderer/components/page/PageIcon'
import type { Shortcut } from '@renderer/components/page/shortcuts'
import { isMacPlatform } from '@renderer/lib/appearance'
import { launchValues } from '@renderer/lib/desktop'
import { getT, type MessageKey, type MessageValues } from '@renderer/lib/i18n'
import { LIVE_LANGUAGE_COUNT } from '@shared/text/live-languages'
import { INPUT_PLACEHOLDER } from '@shared/text/prompt-template'
import {
  Bell,
  BookOpen,
  Calendar,
  Camera,
  CircleQuestionMark,
  Clock,
  Cloud,
  Crop,
  Download,
  FileHeadphone,
  FileText,
  FileUp,
  FolderOpen,
  FolderOutput,
  FolderTree,
  Globe,
  HardDrive,
  Headphones,
  Heart,
  Image,
  Languages,
  Layers,
  LifeBuoy,
  Lightbulb,
  Link,
  ListFilter,
  type LucideIcon,
  Mail,
  MessageSquare,
  Mic,
  Monitor,
  MousePointerClick,
  PanelsTopLeft,
  Puzzle,
  RefreshCw,
  Search,
  Send,
  Sparkles,
  Upload,
  Users,
  Variable,
  Video,
  Volume2,
  WandSparkles,
  Zap,
} from 'lucide-react'
import { helpWords } from './words'

export interface SectionContent {
  sectionKey: string
  icon: LucideIcon
  accent: PageAccent
  banner: HelpSource<BannerContent>
  panel: HelpSource<PanelContent>
}

export type HelpSource<Content> = () => Content

export interface BannerContent {
  title: string
  bullets: { strong: string; text: string }[]
}

export interface PanelContent {
  whatItDoes: string
  keyFeatures: IconLine[]
  shortcuts: Shortcut[]
  powerTips: IconLine[]
  kbArticleSlug: string
}

interface IconLine {
  icon: LucideIcon
  text: string
}

type Key = MessageKey<typeof helpWords>
type Line = [icon: LucideIcon, text: Key, values?: MessageValues]

function banner(title: Key, ...bullets: [strong: Key, text: Key][]): HelpSource<BannerContent> {
  return () => {
    const { t } = getT(helpWords)
    return { title: t(title), bullets: bullets.map(([strong, text]) => ({ strong: t(strong), text: t(text) })) }
  }
}

interface PanelKeys {
  whatItDoes: Key
  keyFeatures: Line[]
  /** The keys as on Windows and Linux, with spaces between them. */
  shortcuts?: [keys: string, description: Key][]
  powerTips: Line[]
  kbArticleSlug: string
}

function panel({ whatItDoes, keyFeatures, shortcuts = [], powerTips, kbArticleSlug }: PanelKeys) {
  return (): PanelContent => {
    const { t } = getT(helpWords)
    const toLine = ([icon, text, values]: Line) => ({ icon, text: t(text, values) })
    return {
      whatItDoes: t(whatItDoes),
      keyFeatures: keyFeatures.map(toLine),
      shortcuts: shortcuts.map(([keys, description]) => [t(description), ...keys.split(' ').map(keyName)]),
      powerTips: powerTips.map(toLine),
      kbArticleSlug,
    }
  }
}

const MAC_KEYS: Record<string, string> = { Ctrl: '⌘', Alt: '⌥', Shift: '⇧' }
const keyName = (key: string) => (isMacPlatform() && MAC_KEYS[key]) || key

export const meetingModeHelp: SectionContent = {
  sectionKey: 'meeting-mode',
  icon: MessageSquare,
  accent: 'orange',
  banner: banner(
    'helpMeetingBannerTitle',
    ['helpMeetingBannerNotesStrong', 'helpMeetingBannerNotesText'],
    ['helpMeetingBannerAskStrong', 'helpMeetingBannerAskText'],
    ['helpMeetingBannerStopStrong', 'helpMeetingBannerStopText'],
  ),
  panel: panel({
    whatItDoes: 'helpMeetingWhatItDoes',
    keyFeatures: [
      [MessageSquare, 'helpMeetingFeatureTranscript'],
      [Sparkles, 'helpMeetingFeatureEnhance'],
      [PanelsTopLeft, 'helpMeetingFeatureBlueprints'],
      [Camera, 'helpMeetingFeatureImages'],
    ],
    shortcuts: [
      ['Ctrl J', 'helpMeetingShortcutAsk'],
      ['Ctrl Shift Enter', 'helpMeetingShortcutEnhance'],
      ['Ctrl Alt S', 'helpMeetingShortcutSave'],
      ['Ctrl Shift D', 'helpMeetingShortcutDiscard'],
    ],
    powerTips: [
      [MousePointerClick, 'helpMeetingTipRightClick'],
      [Sparkles, 'helpMeetingTipTimestamp', { timestamp: '[~MM:SS]' }],
      [PanelsTopLeft, 'helpMeetingTipEmptyHeading'],
    ],
    kbArticleSlug: 'meeting-mode',
  }),
}

const RECORD_ANYWHERE: [keys: string, description: Key] = ['Ctrl Alt Shift R', 'helpRecordShortcutToggle']

export const recordHelp: SectionContent = {
  sectionKey: 'record',
  icon: Mic,
  accent: 'rose',
  banner: banner(
    'helpRecordBannerTitle',
    ['helpRecordBannerMeetingStrong', 'helpRecordV2BannerMeetingText'],
    ['helpRecordBannerScreenStrong', 'helpRecordBannerScreenText'],
    ['helpRecordV2BannerMicStrong', 'helpRecordV2BannerMicText'],
  ),
  panel: panel({
    whatItDoes: 'helpRecordV2WhatItDoes',
    keyFeatures: [
      [Video, 'helpRecordFeatureMeeting'],
      [Monitor, 'helpRecordFeatureScreen'],
      [Mic, 'helpRecordV2FeatureMic'],
      [Headphones, 'helpRecordFeatureLoopback'],
      [Languages, 'helpRecordFeatureLanguages', { count: LIVE_LANGUAGE_COUNT }],
      [Users, 'helpRecordFeatureSpeakers'],
    ],
    shortcuts: [
      ...(launchValues.hasGlobalShortcuts ? [RECORD_ANYWHERE] : []),
      ['Ctrl N', 'helpRecordShortcutNew'],
      ['Esc', 'helpRecordShortcutHub'],
    ],
    powerTips: [
      [Sparkles, 'helpRecordTipMinimised'],
      [HardDrive, 'helpRecordTipLocalFirst'],
      [Volume2, 'helpRecordTipLocal'],
      [Camera, 'helpRecordTipScreenshots'],
    ],
    kbArticleSlug: 'recording',
  }),
}

export const transcriptsHelp: SectionContent = {
  sectionKey: 'transcripts',
  icon: FileText,
  accent: 'blue',
  banner: banner(
    'helpTranscriptsBannerTitle',
    ['helpTranscriptsBannerFindStrong', 'helpTranscriptsBannerFindText'],
    ['helpTranscriptsBannerKeptStrong', 'helpTranscriptsBannerKeptText'],
    ['helpTranscriptsBannerTrashStrong', 'helpTranscriptsBannerTrashText'],
  ),
  panel: panel({
    whatItDoes: 'helpTranscriptsWhatItDoes',
    keyFeatures: [
      [Search, 'helpTranscriptsFeatureSearch'],
      [ListFilter, 'helpTranscriptsFeatureSort'],
      [FolderOpen, 'helpTranscriptsFeatureFolders'],
      [FileText, 'helpTranscriptsFeatureExport'],
    ],
    powerTips: [
      [Search, 'helpTranscriptsTipSearch'],
      [ListFilter, 'helpTranscriptsTipSort'],
      [FolderOpen, 'helpTranscriptsTipFolders'],
    ],
    kbArticleSlug: 'transcripts',
  }),
}

export const transcribeHubHelp: SectionContent = {
  sectionKey: 'transcribe-hub',
  icon: FileUp,
  accent: 'amber',
  banner: banner(
    'helpTranscribeBannerTitle',
    ['helpTranscribeBannerFileStrong', 'helpTranscribeBannerFileText'],
    ['helpTranscribeBannerLinkStrong', 'helpTranscribeBannerLinkText'],
    ['helpTranscribeBannerHereStrong', 'helpTranscribeBannerHereText'],
  ),
  panel: panel({
    whatItDoes: 'helpTranscribeWhatItDoes',
    keyFeatures: [
      [FileHeadphone, 'helpTranscribeFeatureAudio', { formats: 'MP3, WAV, M4A, AAC, OGG, OPUS, FLAC, WMA, WebM' }],
      [FileHeadphone, 'helpTranscribeFeatureVideo', { formats: 'MP4, MOV, AVI, MPEG, WMV, MKV' }],
      [Globe, 'helpTranscribeFeatureSocial'],
      [Cloud, 'helpTranscribeFeatureCloud'],
      [Languages, 'helpTranscribeFeatureOptions'],
    ],
    shortcuts: [
      ['Ctrl 4', 'helpTranscribeShortcutOpen'],
      ['Ctrl U', 'helpTranscribeShortcutUpload'],
      ['Esc', 'helpTranscribeShortcutHub'],
    ],
    powerTips: [
      [Zap, 'helpTranscribeTipDrag'],
      [Sparkles, 'helpTranscribeTipSocial'],
      [Cloud, 'helpTranscribeTipCloud'],
    ],
    kbArticleSlug: 'upload',
  }),
}

export const aiChatHelp: SectionContent = {
  sectionKey: 'ai-chat',
  icon: MessageSquare,
  accent: 'violet',
  banner: banner(
    'helpAiChatBannerTitle',
    ['helpAiChatBannerScopeStrong', 'helpAiChatBannerScopeText'],
    ['helpAiChatBannerSourceStrong', 'helpAiChatBannerSourceText'],
    ['helpAiChatBannerSlashStrong', 'helpAiChatBannerSlashText'],
  ),
  panel: panel({
    whatItDoes: 'helpAiChatWhatItDoes',
    keyFeatures: [
      [BookOpen, 'helpAiChatFeatureContext'],
      [Layers, 'helpAiChatFeatureModels'],
      [Zap, 'helpAiChatFeatureSlash'],
      [Link, 'helpAiChatFeatureCitations'],
      [Sparkles, 'helpAiChatFeatureSave'],
    ],
    shortcuts: [
      ['Ctrl 5', 'helpAiChatShortcutOpen'],
      ['Enter', 'helpAiChatShortcutSend'],
      ['Shift Enter', 'helpAiChatShortcutNewLine'],
      ['/', 'helpAiChatShortcutPicker'],
    ],
    powerTips: [
      [Lightbulb, 'helpAiChatTipSlash'],
      [BookOpen, 'helpAiChatTipMulti'],
      [Layers, 'helpAiChatTipModels'],
    ],
    kbArticleSlug: 'ai-chat',
  }),
}

export const promptsHelp: SectionContent = {
  sectionKey: 'prompts',
  icon: WandSparkles,
  accent: 'violet',
  banner: banner(
    'helpPromptsBannerTitle',
    ['helpPromptsBannerNameStrong', 'helpPromptsBannerNameText'],
    ['helpPromptsBannerUseStrong', 'helpPromptsBannerUseText'],
    ['helpPromptsBannerStartStrong', 'helpPromptsBannerStartText'],
  ),
  panel: panel({
    whatItDoes: 'helpPromptsWhatItDoes',
    keyFeatures: [
      [WandSparkles, 'helpPromptsFeatureWizard'],
      [Variable, 'helpPromptsFeatureVariables', { placeholder: INPUT_PLACEHOLDER }],
      [FolderTree, 'helpPromptsFeatureTags'],
      [Heart, 'helpPromptsFeatureFavourites'],
      [Download, 'helpPromptsFeatureImportExport'],
    ],
    shortcuts: [['/', 'helpPromptsShortcutPicker']],
    powerTips: [
      [Lightbulb, 'helpPromptsTipSlash'],
      [Sparkles, 'helpPromptsTipWizard'],
      [Upload, 'helpPromptsTipExport'],
    ],
    kbArticleSlug: 'prompt-vault',
  }),
}

export const calendarHelp: SectionContent = {
  sectionKey: 'calendar',
  icon: Calendar,
  accent: 'emerald',
  banner: banner(
    'helpCalendarBannerTitle',
    ['helpCalendarBannerPickStrong', 'helpCalendarBannerPickText'],
    ['helpCalendarBannerJoinStrong', 'helpCalendarBannerJoinText'],
    ['helpCalendarBannerAutoStrong', 'helpCalendarBannerAutoText'],
  ),
  panel: panel({
    whatItDoes: 'helpCalendarWhatItDoes',
    keyFeatures: [
      [RefreshCw, 'helpCalendarFeatureSync'],
      [Users, 'helpCalendarFeatureAttendees'],
      [Link, 'helpCalendarFeatureJoin'],
      [Bell, 'helpCalendarFeatureDetect'],
      [Mail, 'helpCalendarFeatureOAuth'],
    ],
    powerTips: [
      [Sparkles, 'helpCalendarTipCached'],
      [Users, 'helpCalendarTipAttendees'],
      [RefreshCw, 'helpCalendarTipReconnect'],
    ],
    kbArticleSlug: 'calendar',
  }),
}

export const integrationsHelp: SectionContent = {
  sectionKey: 'integrations',
  icon: Puzzle,
  accent: 'violet',
  banner: banner(
    'helpIntegrationsBannerTitle',
    ['helpIntegrationsBannerCalendarsStrong', 'helpIntegrationsBannerCalendarsText'],
    ['helpIntegrationsBannerCloudStrong', 'helpIntegrationsBannerCloudText'],
    ['helpIntegrationsBannerSoonStrong', 'helpIntegrationsBannerSoonText'],
  ),
  panel: panel({
    whatItDoes: 'helpIntegrationsWhatItDoes',
    keyFeatures: [
      [Calendar, 'helpIntegrationsFeatureCalendar'],
      [Cloud, 'helpIntegrationsFeatureCloud'],
      [Link, 'helpIntegrationsFeatureOAuth'],
    ],
    powerTips: [
      [Calendar, 'helpIntegrationsTipRefresh'],
      [Cloud, 'helpIntegrationsTipReconnect'],
      [Link, 'helpIntegrationsTipTokens'],
    ],
    kbArticleSlug: 'integrations',
  }),
}

export const supportHelp: SectionContent = {
  sectionKey: 'support',
  icon: LifeBuoy,
  accent: 'cyan',
  banner: banner(
    'helpSupportBannerTitle',
    ['helpSupportBannerTicketStrong', 'helpSupportBannerTicketText'],
    ['helpSupportBannerBrowseStrong', 'helpSupportBannerBrowseText'],
    ['helpSupportBannerDetailsStrong', 'helpSupportBannerDetailsText'],
  ),
  panel: panel({
    whatItDoes: 'helpSupportWhatItDoes',
    keyFeatures: [
      [MessageSquare, 'helpSupportFeatureTickets'],
      [Image, 'helpSupportFeatureAttach'],
      [Clock, 'helpSupportFeatureStatus'],
      [LifeBuoy, 'helpSupportFeatureBrowse'],
    ],
    powerTips: [
      [MessageSquare, 'helpSupportTipExpected'],
      [Image, 'helpSupportTipScreenshots'],
      [Clock, 'helpSupportTipResolved'],
    ],
    kbArticleSlug: 'support',
  }),
}

export const screenEditorHelp: SectionContent = {
  sectionKey: 'screen-editor',
  icon: Video,
  accent: 'rose',
  banner: banner(
    'helpScreenBannerTitle',
    ['helpScreenBannerTrimStrong', 'helpScreenBannerTrimText'],
    ['helpScreenBannerSaveStrong', 'helpScreenBannerSaveText'],
    ['helpScreenBannerSendStrong', 'helpScreenBannerSendText'],
  ),
  panel: panel({
    whatItDoes: 'helpScreenWhatItDoes',
    keyFeatures: [
      [Video, 'helpScreenFeaturePreview'],
      [Image, 'helpScreenFeatureShots'],
      [Send, 'helpScreenFeatureSend'],
      [FolderOutput, 'helpScreenFeatureSaveRaw'],
    ],
    shortcuts: [
      ['Space', 'helpScreenShortcutPlay'],
      ['Esc', 'helpScreenShortcutDiscard'],
    ],
    powerTips: [
      [Send, 'helpScreenTipBackground'],
      [FolderOutput, 'helpScreenTipMore'],
      [Crop, 'helpScreenTipCrop'],
    ],
    kbArticleSlug: 'screen-recording-guide',
  }),
}

/** For the help centre and every page without help of its own. */
export const helpCenterHelp: SectionContent = {
  sectionKey: 'help-center',
  icon: CircleQuestionMark,
  accent: 'blue',
  banner: banner(
    'helpHelpCenterBannerTitle',
    ['helpHelpCenterBannerSearchStrong', 'helpHelpCenterBannerSearchText'],
    ['helpHelpCenterBannerPageStrong', 'helpHelpCenterBannerPageText'],
    ['helpHelpCenterBannerAskStrong', 'helpHelpCenterBannerAskText'],
  ),
  panel: panel({
    whatItDoes: 'helpHelpCenterWhatItDoes',
    keyFeatures: [
      [Search, 'helpHelpCenterFeatureSearch'],
      [BookOpen, 'helpHelpCenterFeatureBrowse'],
      [Lightbulb, 'helpHelpCenterFeatureTips'],
      [CircleQuestionMark, 'helpHelpCenterFeatureFaqs'],
    ],
    powerTips: [
      [Search, 'helpHelpCenterTipSearch'],
      [BookOpen, 'helpHelpCenterTipCategories'],
      [CircleQuestionMark, 'helpHelpCenterTipTicket'],
    ],
    kbArticleSlug: 'help-center',
  }),
}
