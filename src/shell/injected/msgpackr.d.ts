/** The build that makes no code from text, which the pages' security policy forbids. It comes without types. */
declare module 'msgpackr/index-no-eval' {
  export class Packr {
    constructor(options: object)
    pack(value: unknown): Uint8Array<ArrayBuffer>
    unpack(bytes: Uint8Array): unknown
  }
}
