/** Where the user's own voice is: People, with themselves open. */

export const YOU_PARAM = 'you'
/** Opens the recorder of another sample, too. */
export const ADD_SAMPLE_PARAM = 'addSample'
export const PEOPLE_YOU_PATH = `/people?${YOU_PARAM}=1`

/** For an address that used to lead to the settings of voices. */
export function peopleYouPathFrom(asked: URLSearchParams): string {
  const addSample = asked.get(ADD_SAMPLE_PARAM)
  return PEOPLE_YOU_PATH + (addSample ? `&${new URLSearchParams({ [ADD_SAMPLE_PARAM]: addSample })}` : '')
}
