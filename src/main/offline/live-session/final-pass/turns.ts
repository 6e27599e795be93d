export interface Turn {
  hasCome(): boolean
  end(): void
}

/** Recordings wait here for one another, in the order of their saves: each needs the whole computer. */
export class Turns {
  readonly #line: Turn[] = []

  join(): Turn {
    const turn: Turn = {
      hasCome: () => this.#line[0] === turn,
      end: () => {
        if (this.#line.includes(turn)) this.#line.splice(this.#line.indexOf(turn), 1)
      },
    }
    this.#line.push(turn)
    return turn
  }
}
