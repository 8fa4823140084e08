/** As many characters as the cloud takes, as a reader counts them: an emoji is one. */
const longestName = 32

export const withinNameLimit = (name: string) => Array.from(name).slice(0, longestName).join('')

/** Where "… schedule" finds no room, the target's name does alone. */
export const firstScheduleName = (name: string, targetName: string) =>
  Array.from(name).length > longestName ? withinNameLimit(targetName) : name
