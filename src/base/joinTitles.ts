/** Joins titles of records with a space, for example brand and car. Leaves out empty ones; some servers send null. */
export const joinTitles = (...titles: (string | false | null | undefined)[]) =>
  titles.filter(Boolean).join(' ')
