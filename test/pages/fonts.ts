/** For whoever measures a text at once: a font file is otherwise loaded with the first letter that needs it. */
export const loadFonts = () => Promise.all([...document.fonts].map((font) => font.load()))
