import { Fragment } from 'react'

/** "Mara · 10 January". Each fact keeps its own direction, so that a line of two scripts does not mix them up. */
export function FactLine({ facts }: { facts: (string | false | null | undefined)[] }) {
  return facts.filter(Boolean).map((fact, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: two facts may read the same
    <Fragment key={index}>
      {index > 0 && ' · '}
      <bdi>{fact}</bdi>
    </Fragment>
  ))
}
