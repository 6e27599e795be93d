export const kitWords = {}
