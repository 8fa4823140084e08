/**
 * What a controller has told or taken is so, whether the phone has room for it or not: what can't be stored counts for as
 * long as the app runs.
 */
export function createUnstoredNews<News>() {
  const newsByKey = new Map<string, News>()
  return {
    get: (key: string) => newsByKey.get(key),
    forget: (key: string) => void newsByKey.delete(key),
    /** `write` names the news before it stores them. Only what fails before that is a failure. */
    async store(key: string, write: (name: (news: News) => void) => Promise<unknown>): Promise<void> {
      const named: News[] = []
      try {
        await write((news) => void named.push(news))
        newsByKey.delete(key)
      } catch (failure) {
        const news = named.at(-1)
        if (news === undefined) throw failure
        newsByKey.set(key, news)
      }
    },
  }
}
