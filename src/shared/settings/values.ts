/** Every setting is stored as text. These are the forms that the text takes. */

/** Write a boolean as `${isOn}`. */
export type Flag = 'true' | 'false'

/** Write a number as `${count}`. */
export type NumberText = `${number}`

export type JsonText = string
