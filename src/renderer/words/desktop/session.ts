export const sessionWords = {}
