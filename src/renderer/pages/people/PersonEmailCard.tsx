/*
 * Shows which email address is linked to a person and lets the user confirm, reject or replace it.
 * What is drawn follows from the contact: a linked address, one possible address, several, or
 * none. Every choice, from a button or from the form, goes through one decision function that
 * saves it, reports the outcome and offers to undo it. The form takes the place of the card while
 * it is open, and focus goes back to the edit button when it closes.
 */
import { Button } from '@renderer/components/ui/Button'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { undoOf } from '@renderer/lib/people/model'
import { usePersonEmail, usePersonEmailOptions } from '@renderer/lib/people/queries'
import type { PersonDetail, PersonEmailDecision } from '@shared/cloud/people'
import { isEmail } from '@shared/text/email'
import { type ReactNode, useRef, useState } from 'react'
import { PanelForm, PickList } from './PersonForms'
import { peopleWords } from './words'

/** The address that the service linked to somebody, or may link. Nothing is ever sent to it. */
export function PersonEmailCard({ person }: { person: PersonDetail }) {
  const { t } = useT(peopleWords)
  const [isEditing, setEditing] = useState(false)
  const editButton = useRef<HTMLButtonElement>(null)
  // One busy flag covers the whole card: while a decision is being saved, the answer buttons and
  // the edit button are all disabled. The form gets this same wrapped function.
  const [decide, isBusy] = useBusyAction(useEmailDecision(person))
  const { email, state, meetings, candidates } = person.contact

  if (isEditing) {
    const close = () => {
      setEditing(false)
      // The edit button is not on the page while the form is, so its ref can only be read once the
      // card has been drawn again. Hence the wait for the next frame.
      requestAnimationFrame(() => takeLostFocus(editButton.current))
    }
    return <EmailForm person={person} onDecide={decide} onClose={close} />
  }
  // Builds a button that sends one decision about one address. The result is dropped, since
  // useEmailDecision reports success and failure itself.
  const answer = (label: string, address: string, decision: PersonEmailDecision) => (
    <Button variant="ghost" size="sm" disabled={isBusy} onClick={() => void decide(address, decision)}>
      {label}
    </Button>
  )
  const edit = (
    <Button ref={editButton} variant="ghost" size="sm" disabled={isBusy} onClick={() => setEditing(true)}>
      {t(email ? 'emailChange' : 'emailAdd')}
    </Button>
  )

  if (email) {
    // An address in the state "invited" was inferred from invitations, so the note gives the
    // number of meetings and the button says undo. Any other linked address gets no note and a
    // remove button. Both buttons send "reject".
    const isGuess = state === 'invited'
    return (
      <Address email={email} note={isGuess ? t('emailInvites', { count: meetings }) : null}>
        {edit}
        {answer(t(isGuess ? 'undoAction' : 'emailRemove'), email, 'reject')}
      </Address>
    )
  }
  // No candidate gives the "none" text. Exactly one gives a yes-or-no question. With two or more,
  // each gets a button to use it, and confirming one is the answer.
  const [only, ...others] = candidates
  return (
    <>
      {!only && <p className="text-tx2">{t('emailNone')}</p>}
      {only && others.length === 0 && (
        <Address email={only.email} note={t('emailMaybe')}>
          {answer(t('emailConfirm'), only.email, 'confirm')}
          {answer(t('emailNotThem'), only.email, 'reject')}
        </Address>
      )}
      {others.length > 0 &&
        candidates.map((candidate) => (
          <Address
            key={candidate.email}
            email={candidate.email}
            note={t('emailInvites', { count: candidate.meetings })}
          >
            {answer(t('emailUse'), candidate.email, 'confirm')}
          </Address>
        ))}
      <div className="-ms-2.5">{edit}</div>
    </>
  )
}

function Address({ email, note, children }: { email: string; note: string | null; children: ReactNode }) {
  return (
    <div className="py-1">
      <bdi className="wrap-anywhere block select-text">{email}</bdi>
      {note && <span className="text-small text-tx3">{note}</span>}
      <div className="-ms-2.5 flex flex-wrap">{children}</div>
    </div>
  )
}

interface EmailFormProps {
  person: PersonDetail
  /**
   * The busy wrapper may resolve with undefined, which is why the form compares the result with
   * true.
   */
  onDecide(email: string, decision: PersonEmailDecision): Promise<boolean | undefined>
  onClose(): void
}

function EmailForm({ person, onDecide, onClose }: EmailFormProps) {
  const { t } = useT(peopleWords)
  // Starts from the linked address, so a small correction needs no retyping.
  const [typed, setTyped] = useState(person.email ?? '')
  const [isRefused, setRefused] = useState(false)
  const { data: found = [] } = usePersonEmailOptions(person.key, true)
  // Trimmed and in lower case, and this form is what gets checked, compared and sent, while the
  // field keeps what was typed.
  const address = typed.trim().toLowerCase()
  // As long as the linked address stands unchanged in the field, the query is empty. Every string
  // includes the empty string, so all other known addresses are offered, not just those resembling
  // the current one.
  const query = address === person.email ? '' : address
  // Matches on address and owner's name together. The address becomes both key and name of the
  // option, so picking one yields the address through its key.
  const options = found
    .filter(({ email, name }) => email !== person.email && `${email} ${name}`.toLowerCase().includes(query))
    .map(({ email, name }) => ({ key: email, name: email, owner: name }))

  // Shared by the save button and the pick list. An incomplete address is marked as refused and
  // never sent; the false result keeps the form open with the text in place.
  async function confirm(email: string): Promise<boolean> {
    const isComplete = isEmail(email)
    setRefused(!isComplete)
    return isComplete && (await onDecide(email, 'confirm')) === true
  }
  return (
    <PanelForm
      label={t('emailLabel', { name: person.name })}
      type="email"
      value={typed}
      submitLabel={t('save')}
      canSubmit={address !== ''}
      error={isRefused ? t('emailInvalid') : null}
      onChange={(value) => {
        // Typing clears the error at once; the address is checked again on the next attempt.
        setTyped(value)
        setRefused(false)
      }}
      onSubmit={() => confirm(address)}
      onClose={onClose}
    >
      <PickList
        options={options}
        noteOf={({ owner }) => owner}
        onPick={async ({ key }) => {
          // PanelForm closes itself only after its own submit, so a pick has to close the form
          // here, and only if it was saved.
          if (await confirm(key)) onClose()
        }}
      />
    </PanelForm>
  )
}

/** Resolves with whether the decision was made. */
function useEmailDecision({ key, name, contact }: PersonDetail) {
  const { t } = useT(peopleWords)
  const setEmail = usePersonEmail()

  // Turns a failure into a message and false, so callers need no catch of their own.
  async function send(email: string, decision: PersonEmailDecision): Promise<boolean> {
    try {
      await setEmail({ key, email, decision })
      return true
    } catch (error) {
      console.warn('[People] email change failed:', error)
      notify('error', t('emailFailed'))
      return false
    }
  }

  // The success message comes only after the save. Its undo button calls send directly, so undoing
  // shows no second success message with another undo, though a failed undo is still reported.
  return async (email: string, decision: PersonEmailDecision) => {
    if (!(await send(email, decision))) return false
    // Here contact still describes the state before the decision. Rejecting the linked address
    // reads as a removal, and rejecting a mere candidate as "not them".
    const removed = contact.email === email ? 'emailRemovedToast' : 'emailNotThemToast'
    // Worked out from the earlier contact, because the way back depends on what was linked before.
    const undo = undoOf(email, decision, contact)
    notify('success', t(decision === 'confirm' ? 'emailLinkedToast' : removed, { email, name }), {
      action: { label: t('undoAction'), onClick: () => void send(undo.email, undo.decision) },
    })
    return true
  }
}
