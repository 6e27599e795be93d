/*
 * Records the options of each dialog and pairs dialogs with answers in the order in which they
 * came. The three kinds have separate queues, so an answer for a message box cannot end up in a
 * file dialog.
 */
import type { MessageBoxOptions, OpenDialogOptions, SaveDialogOptions, ShellDialogs } from '../api'

/** A dialog stays open until the test answers it; an answer given beforehand waits for its dialog. */
export class FakeDialogs implements ShellDialogs {
  readonly messageBoxes: MessageBoxOptions[] = []
  readonly saveDialogs: SaveDialogOptions[] = []
  readonly openDialogs: OpenDialogOptions[] = []
  readonly #openedPaths = new Answers<string | null>()
  readonly #buttons = new Answers<number>()
  readonly #paths = new Answers<string | null>()

  answerMessageBox(button: number): void {
    this.#buttons.give(button)
  }

  answerSaveDialog(path: string | null): void {
    this.#paths.give(path)
  }

  answerOpenDialog(path: string | null): void {
    this.#openedPaths.give(path)
  }

  showMessageBox(options: MessageBoxOptions): Promise<number> {
    this.messageBoxes.push(options)
    return this.#buttons.take()
  }

  showSaveDialog(options: SaveDialogOptions): Promise<string | null> {
    this.saveDialogs.push(options)
    return this.#paths.take()
  }

  showOpenDialog(options: OpenDialogOptions): Promise<string | null> {
    this.openDialogs.push(options)
    return this.#openedPaths.take()
  }
}

class Answers<Answer> {
  /**
   * Each answer is wrapped because null is a valid one, for a cancelled dialog, and must differ
   * from an empty queue.
   */
  readonly #given: { answer: Answer }[] = []
  readonly #waiting: ((answer: Answer) => void)[] = []

  give(answer: Answer): void {
    // The dialog that has waited longest is answered first. Answers are stored only when none
    // waits, so at most one of the two queues holds anything.
    const resolve = this.#waiting.shift()
    if (resolve) resolve(answer)
    else this.#given.push({ answer })
  }

  take(): Promise<Answer> {
    const early = this.#given.shift()
    // Stays pending until `give` is called, so a test that forgets to answer will hang here.
    return early ? Promise.resolve(early.answer) : new Promise((resolve) => this.#waiting.push(resolve))
  }
}
