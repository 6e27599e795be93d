/** Puts the name of the person at this computer on the turns that the microphone shows to be theirs. */

export interface OwnerMicTurn {
  turnOrder?: number
  speaker?: string
  speakerOverride?: string
  speakerOverrideSource?: 'owner-mic'
  ownerByMic?: boolean
}

export interface OwnerMicContext {
  ownerName: string | null
  /** Names typed on single turns, by turn order. */
  userOverrides: Record<string, string>
  /** By label. */
  speakerNames: Record<string, string>
  autoNamedLabels: Record<string, boolean>
  /** Turns whose owner name the person cleared, by turn order. */
  dismissed: Record<string, boolean>
}

/** A typed name always wins. Turns that do not change keep their identity, and so does the list when none does. */
export function applyOwnerMicTurns<Turn extends OwnerMicTurn>(turns: Turn[], context: OwnerMicContext): Turn[] {
  const named = turns.map((turn) => nameTurn(turn, context))
  return named.some((turn, index) => turn !== turns[index]) ? named : turns
}

/** The names of single turns that a save sends, by turn order. */
export function mergeOwnerMicOverrides(
  turns: readonly OwnerMicTurn[],
  userOverrides: Record<string, string>,
): Record<string, string> {
  const ownerNames = turns.flatMap(({ turnOrder, speakerOverride, speakerOverrideSource }) =>
    speakerOverrideSource && speakerOverride && turnOrder !== undefined ? [[turnOrder, speakerOverride]] : [],
  )
  return { ...Object.fromEntries(ownerNames), ...userOverrides }
}

function nameTurn<Turn extends OwnerMicTurn>(turn: Turn, context: OwnerMicContext): Turn {
  const typedName = turn.turnOrder === undefined ? undefined : context.userOverrides[turn.turnOrder]
  if (typedName) return withName(turn, { speakerOverride: typedName })

  const ownerName = context.ownerName?.trim()
  if (ownerName && isOwnersTurn(turn, context)) {
    return withName(turn, { speakerOverride: ownerName, speakerOverrideSource: 'owner-mic' })
  }
  return turn.speakerOverrideSource ? withName(turn, {}) : turn
}

function isOwnersTurn({ ownerByMic, turnOrder, speaker = '' }: OwnerMicTurn, context: OwnerMicContext): boolean {
  const labelHasTypedName = Boolean(context.speakerNames[speaker]) && !context.autoNamedLabels[speaker]
  return ownerByMic === true && turnOrder !== undefined && !context.dismissed[turnOrder] && !labelHasTypedName
}

function withName<Turn extends OwnerMicTurn>(
  turn: Turn,
  name: Pick<OwnerMicTurn, 'speakerOverride' | 'speakerOverrideSource'>,
): Turn {
  const { speakerOverride, speakerOverrideSource, ...rest } = turn
  const isSame = speakerOverride === name.speakerOverride && speakerOverrideSource === name.speakerOverrideSource
  return isSame ? turn : ({ ...rest, ...name } as Turn)
}
