export const activityWords = {}
