/**
 * Ids that the compiler tells apart from each other and from plain strings. At run time they are strings. Convert
 * where an id enters the program (sign-in, a schema, a file name, a new id), and pass the type on from there.
 */
type Brand<Name extends string> = string & { readonly __brand: Name }

export type UserId = Brand<'UserId'>

/** The id of a recording made on this computer. */
export type StagingId = Brand<'StagingId'>

export function asUserId(text: string): UserId {
  return text as UserId
}

export function asStagingId(text: string): StagingId {
  return text as StagingId
}
