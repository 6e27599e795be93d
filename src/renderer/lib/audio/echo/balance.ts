const MAX_BALANCE = 10

/** A balance runs from −10 (the microphone twice as loud) to 10 (the computer's sound twice as loud). */
export function computeBalanceGains(balance: number): { micGain: number; sysGain: number } {
  const lean = Number.isFinite(balance) ? Math.max(-1, Math.min(1, balance / MAX_BALANCE)) : 0
  return { micGain: 1 + Math.max(0, -lean), sysGain: 1 + Math.max(0, lean) }
}

/** The gain of computer sound that no leveler controls. */
export function manualSystemGain(sysGain: number, manualGainDb: number): number {
  return sysGain * 10 ** (manualGainDb / 20)
}
