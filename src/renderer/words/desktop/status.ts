export const statusWords = {}
