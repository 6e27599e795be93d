/** The journeys that can't run under Wine, and why: a whole file, or tests of it by their names. */

/** @type {Record<string, string | Record<string, string>>} */
export const LEFT_OUT = {}
