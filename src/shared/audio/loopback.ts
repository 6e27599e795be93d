/** On Linux the computer's sound is recorded through an input device of our own, whose label begins with this. */
export const LOOPBACK_LABEL = 'Quorvel computer audio'
