/*
 * Holds the texts of the Local Mode settings, from the state of the setup to the choices about
 * cloud, preview and AI. Several texts say what leaves the computer and what stays, so a change in
 * what is sent has to be matched here. Some come in pairs for one state, such as the download
 * heading with and without a percentage, and the caller picks the one it has a figure for.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * `localKeepName` and `localKeepLine` share the same branch names and have to stay in step: 'text'
 * gives "The text" in one and "text goes to the cloud, audio stays here" in the other. A value
 * without a branch falls to `other`, which here reads "Everything". The two live preview texts
 * work alike, with "Automatic" as their `other`. In `localComputerPace` the `#` is the count: 1
 * gives "about 1 minute for an hour of audio", 12 gives "about 12 minutes".
 */
export const localTabWords = defineWords('desktop', {
  localPages: 'Pages of Local Mode',
  localPageName: '{page, select, models {Models} try {Try it} advanced {Advanced} other {Overview}}',
  v2ShellLocalSettingUp: 'Setting up',
  v2ShellLocalNotSetUp: 'Not set up',

  localHeroReady: 'Local Mode is ready',
  localHeroSetup: 'Local Mode is not set up yet',
  localHeroDownloading: 'Setting up Local Mode',
  localHeroDownloadingPercent: 'Setting up Local Mode, {percent}%',
  localHeroReadyBody: 'This computer writes down your recordings by itself, also offline.',
  localHeroSetupBody:
    'After one download, this computer writes down and summarizes your recordings by itself, also offline.',
  localHeroDownloadingBody: 'You can go on working. The download continues in the background.',
  localHeroSetUp: 'Set up Local Mode',
  localAllModels: 'All models',
  localComputerFast: 'This computer: fast enough for live preview',
  localComputerSteady: 'This computer: best for finished recordings',
  localComputerPace: 'about {count, plural, one {# minute} other {# minutes}} for an hour of audio',

  localDefaultsTitle: 'New recordings',
  localKeep: 'Keep in the cloud',
  localKeepName: '{level, select, local {Nothing} text {The text} audio {Text and audio} other {Everything}}',
  localKeepLine:
    '{level, select, local {New local recordings: only here} text {New local recordings: text goes to the cloud, audio stays here} audio {New local recordings: text and audio go to the cloud, video stays here} other {New local recordings: everything goes to the cloud}}',
  localKeepStaysHere: 'The recording itself never leaves this computer.',
  localDefaultAi: 'Default AI model',
  localDefaultAiNote: 'Writes the summary and the chapters.',
  localDefaultAiOnRequest: 'Local recordings get a summary only when you ask for one.',
  localDefaultAiMissing: 'No language model is on this computer yet. Get one under Models.',
  localCloud: 'Cloud',
  localThisComputer: 'This computer',
  localMeetingsTitle: 'During meetings',
  localLivePreview: 'Live preview',
  localLivePreviewName: '{mode, select, on {On} off {Off} other {Automatic}}',
  localLivePreviewNote:
    '{mode, select, on {Words show as they are spoken, also when this computer falls behind.} off {No words show while you record. You still get the whole transcript.} other {Words show as they are spoken if this computer keeps up. You always get the whole transcript.}}',
  localSummaryAfter: 'Summary after each meeting',
  localSummaryAfterNote: 'Without it, you can have one written on the page of the recording.',
  localCloudCheck: 'Check in the cloud after each meeting',
  localCloudCheckNote: 'The cloud listens once more and corrects the text. For this, the sound goes to the cloud, too.',
  localCloudCheckNotHere: 'Recordings that are kept only here are never checked.',
  localCloudCheckConsent: 'To check a meeting, the cloud listens to its sound.',
  localAiTitle: 'AI for recordings kept on this computer',
  localAiHere: 'Only this computer',
  localAiHereBody: 'Nothing is sent to the cloud for AI. Summaries and Ask take longer, and need a language model.',
  localAiCloud: 'Also the cloud',
  localAiCloudBody:
    'The transcript text is sent for Ask, and for summaries that you ask for. Both are then faster. The audio stays on this computer.',
  localShow: 'Show Local Mode',
  localShowNote: 'Its status shows in the sidebar, and new files start on this computer.',
})
