/*
 * Asks a new user for a name, what they will use the app for and where they heard of it, then
 * offers a first thing to do. The dialog holds two steps in turn: the questions, which move on
 * after saving or skipping, and the choice of a start, which ends the dialog. Answers live in the
 * state of the first step until they are saved; the name goes to the profile and the rest to the
 * onboarding record. Whichever way the dialog ends, one handler marks the welcome as seen and
 * tells the parent, which owns whether it is open.
 */
import { Alert } from '@renderer/components/ui/Alert'
import { Button } from '@renderer/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from '@renderer/components/ui/Dialog'
import { Input } from '@renderer/components/ui/Input'
import { initialsOf } from '@renderer/components/ui/initials'
import { Label } from '@renderer/components/ui/Label'
import { PhotoAvatar } from '@renderer/components/ui/PhotoAvatar'
import { Select, SelectContent, SelectItem, SelectTrigger } from '@renderer/components/ui/Select'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { profileQuery } from '@renderer/lib/account/profile'
import { updateProfile } from '@renderer/lib/account/requests'
import { useMyName } from '@renderer/lib/account/use-my-name'
import { useUserProfile } from '@renderer/lib/account/use-user-profile'
import { useT } from '@renderer/lib/i18n'
import { openTranscribePanel } from '@renderer/lib/navigation/hubs'
import { PLACES } from '@renderer/lib/navigation/places'
import { markOnboardingItem, saveOnboardingAnswers } from '@renderer/lib/onboarding/record'
import { openMeetingStart } from '@renderer/meeting/start/open-start'
import type { Referral, UseCase } from '@shared/cloud/onboarding'
import { useQueryClient } from '@tanstack/react-query'
import { Link2, type LucideIcon, Mic, Upload } from 'lucide-react'
import { type FormEvent, useId, useState } from 'react'
import { useNavigate } from 'react-router'
import { welcomeWords } from './words'

interface WelcomeModalProps {
  open: boolean
  /** However it was closed. */
  onComplete(): void
}

/** The account remembers that it was seen, and this computer stores nothing about it. */
export function WelcomeModal({ open, onComplete }: WelcomeModalProps) {
  // Both ways out meet here: the dialog's own closing, such as Escape, comes through
  // `onOpenChange`, and the buttons of the second step through `onComplete`. The value that
  // `onOpenChange` passes is ignored, so a call from it counts as closing.
  function complete() {
    // Not awaited, so that the dialog closes at once, however long the request takes.
    void markOnboardingItem('welcome_seen')
    onComplete()
  }
  return (
    <Dialog open={open} onOpenChange={complete}>
      <DialogContent className="max-w-140">
        <Welcome onComplete={complete} />
      </DialogContent>
    </Dialog>
  )
}

function Welcome({ onComplete }: { onComplete(): void }) {
  // Goes one way only: nothing sets it back to false. It also turns true when the questions were
  // skipped, so it doesn't prove that there are answers.
  const [isAnswered, setAnswered] = useState(false)
  return isAnswered ? <FirstStep onComplete={onComplete} /> : <Questions onNext={() => setAnswered(true)} />
}

/**
 * Each key under `chips` is the value that is saved, and its text is the key of the word shown.
 * The order here is the order on screen. `satisfies` refuses a key that is no `UseCase` but
 * doesn't ask for all of them, so a new use case has to be added here by hand to be offered.
 */
const GROUPS = [
  {
    title: 'groupProfessional',
    chips: {
      meetings: 'chipMeetingsCalls',
      sales: 'chipSalesCrm',
      interviews: 'chipInterviews',
      legal: 'chipLegalCompliance',
    },
  },
  {
    title: 'groupKnowledge',
    chips: {
      lectures: 'chipLecturesEducation',
      research: 'chipResearchAnalysis',
      workshops: 'chipDiscoveryWorkshops',
    },
  },
  { title: 'groupContent', chips: { podcasts: 'chipPodcastsAudio', video: 'chipVideoSocial' } },
  {
    title: 'groupOther',
    chips: { ideas: 'chipThoughtsIdeas', accessibility: 'chipAccessibility', exploring: 'chipExploring' },
  },
] as const satisfies readonly { title: string; chips: Partial<Record<UseCase, string>> }[]

/**
 * A full `Record`, unlike the chips above: a new `Referral` doesn't compile until it has a word
 * here. The order is that of the menu.
 */
const REFERRAL_WORDS = {
  search: 'referralGoogleSearch',
  ai_assistant: 'referralAiAssistant',
  social_media: 'referralSocialMedia',
  word_of_mouth: 'referralWordOfMouth',
  article: 'referralBlogArticle',
  podcast: 'referralPodcast',
  other: 'referralOther',
} as const satisfies Record<Referral, string>

function Questions({ onNext }: { onNext(): void }) {
  const { t } = useT(welcomeWords)
  const queries = useQueryClient()
  const profile = useUserProfile().data?.profile
  const knownName = useMyName() ?? ''
  // Undefined means that the field was not touched, which differs from an emptied one. While it is
  // undefined, a known name that arrives late still fills the field; once somebody clears the
  // field it is '', which `??` keeps, so the known name doesn't jump back in.
  const [typedName, setTypedName] = useState<string>()
  const [useCases, setUseCases] = useState<UseCase[]>([])
  // Null until one is picked; the select gets '' for it and shows its placeholder.
  const [referral, setReferral] = useState<Referral | null>(null)
  const [hasFailed, setFailed] = useState(false)
  const id = useId()
  const name = typedName ?? knownName

  // The requests run one after the other, and the next step comes only when both are through. If
  // either throws, the form stays with what was entered and shows the alert. A name saved before
  // the answers failed stays saved.
  const [save, isSaving] = useBusyAction(async () => {
    setFailed(false)
    try {
      // Spaces around an unchanged name are no change: with 'Ada' known, ' Ada ' sends nothing.
      if (name.trim() !== knownName) {
        // The reply goes straight into the query cache, so that whatever reads the profile has the
        // new name without fetching it again.
        queries.setQueryData(profileQuery.queryKey, await updateProfile({ display_name: name.trim() }))
      }
      // One answer is enough to send both: with only the sales chip pressed this saves `useCases:
      // ['sales']` and `referral: null`. With neither there is no request.
      if (useCases.length > 0 || referral) await saveOnboardingAnswers({ useCases, referral })
      onNext()
    } catch (error) {
      console.warn('[onboarding] the answers were not saved:', error)
      setFailed(true)
    }
  })

  function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    void save()
  }

  // Builds on the latest list rather than the one from this render, so quick clicks don't undo
  // each other. The list keeps the order of picking: from meetings and sales, pressing meetings
  // leaves sales, and pressing it again puts meetings last.
  const toggle = (useCase: UseCase) =>
    setUseCases((chosen) =>
      chosen.includes(useCase) ? chosen.filter((each) => each !== useCase) : [...chosen, useCase],
    )

  // The initials follow the name while it is typed and fall back to the email address when it is
  // empty. Skip calls `onNext` without `save`, so what was entered is dropped.
  return (
    <form onSubmit={submit} className="flex flex-col gap-5">
      <div>
        <DialogTitle>{t('title')}</DialogTitle>
        <DialogDescription className="mt-1">{t('subtitle')}</DialogDescription>
      </div>
      <div className="flex items-end gap-3">
        <PhotoAvatar
          src={profile?.avatar_url}
          alt={t('avatarAlt')}
          fallback={initialsOf(name || (profile?.email ?? ''))}
          className="size-9 text-small"
        />
        <div className="flex flex-1 flex-col gap-1.5">
          <Label htmlFor={`${id}-name`}>{t('displayName')}</Label>
          <Input
            id={`${id}-name`}
            value={name}
            maxLength={100}
            placeholder={t('displayNamePlaceholder')}
            onChange={(event) => setTypedName(event.target.value)}
          />
        </div>
      </div>
      <fieldset className="flex flex-col gap-3">
        <legend className="mb-2 font-label text-small">{t('useCaseQuestion')}</legend>
        {GROUPS.map(({ title, chips }) => (
          <div key={title} className="flex flex-wrap items-center gap-2">
            <span className="w-full text-note text-tx3">{t(title)}</span>
            {(Object.entries(chips) as [UseCase, Parameters<typeof t>[0]][]).map(([useCase, label]) => (
              <Button
                key={useCase}
                variant="outline"
                size="sm"
                aria-pressed={useCases.includes(useCase)}
                className="aria-pressed:bg-accbg aria-pressed:text-acctx aria-pressed:inset-ring-accline"
                onClick={() => toggle(useCase)}
              >
                {t(label)}
              </Button>
            ))}
          </div>
        ))}
      </fieldset>
      <div className="flex flex-col gap-1.5">
        <Label htmlFor={`${id}-referral`}>
          {t('referralQuestion')} <span className="font-text text-tx3">{t('optional')}</span>
        </Label>
        <Select value={referral ?? ''} onValueChange={(value) => setReferral(value as Referral)}>
          <SelectTrigger id={`${id}-referral`} placeholder={t('selectOne')} />
          <SelectContent>
            {Object.entries(REFERRAL_WORDS).map(([value, label]) => (
              <SelectItem key={value} value={value}>
                {t(label)}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
      </div>
      {hasFailed && <Alert variant="destructive">{t('notSaved')}</Alert>}
      <DialogFooter>
        <Button variant="ghost" onClick={onNext}>
          {t('skipForNow')}
        </Button>
        <Button type="submit" variant="main" loading={isSaving} aria-label={isSaving ? t('saving') : undefined}>
          {t('continue')}
        </Button>
      </DialogFooter>
    </form>
  )
}

function FirstStep({ onComplete }: { onComplete(): void }) {
  const { t } = useT(welcomeWords)
  const navigate = useNavigate()
  const name = useMyName()
  // Takes just a route, so that it can be handed to `openTranscribePanel` as it is.
  const goTo = (route: string) => void navigate(route)

  // Makes a click handler that finishes the welcome before it opens the chosen place, so choosing
  // a start also marks the welcome as seen.
  const act = (open: () => void) => () => {
    onComplete()
    open()
  }
  const record = () => {
    openMeetingStart()
    goTo(PLACES.record.href)
  }

  // Upload and import go through the same opener and differ only in 'upload' or 'social'. The last
  // button opens nothing and just finishes.
  return (
    <>
      <div>
        <DialogTitle>{name ? t('greatName', { name }) : t('great')}</DialogTitle>
        <DialogDescription className="mt-1">{t('whatFirst')}</DialogDescription>
      </div>
      <div className="flex flex-col gap-2">
        <Action icon={Mic} title={t('actionRecordTitle')} body={t('actionRecordDesc')} onClick={act(record)} />
        <Action
          icon={Upload}
          title={t('actionUploadTitle')}
          body={t('actionUploadDesc')}
          onClick={act(() => openTranscribePanel('upload', goTo))}
        />
        <Action
          icon={Link2}
          title={t('actionImportTitle')}
          body={t('actionImportDesc')}
          onClick={act(() => openTranscribePanel('social', goTo))}
        />
      </div>
      <DialogFooter>
        <Button variant="main" onClick={onComplete}>
          {t('exploreOnMyOwn')}
        </Button>
      </DialogFooter>
    </>
  )
}

interface ActionProps {
  icon: LucideIcon
  title: string
  body: string
  onClick(): void
}

/**
 * `icon` is renamed because JSX takes a lowercase tag for an HTML element, not a component.
 */
function Action({ icon: Icon, title, body, onClick }: ActionProps) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="flex items-center gap-3.5 rounded-row p-3 text-start inset-ring inset-ring-line2 transition hover:bg-hover"
    >
      <span className="grid size-9 shrink-0 place-items-center rounded-control bg-fill text-tx2">
        <Icon />
      </span>
      <span className="wrap-anywhere">
        <span className="block font-label">{title}</span>
        <span className="block text-small text-tx2">{body}</span>
      </span>
    </button>
  )
}
