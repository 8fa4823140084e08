/**
 * General English error texts: a generic failure, labels for the technical details of an error,
 * and notices for screens that fail to open or stop working. A key ending in `Body` is the
 * explanation for the title of the same name without that ending, so the two should be changed
 * together.
 */
export const errors = {
  generic: 'Something went wrong',
  labels: {
    errorCode: 'Error code',
    serverCode: 'Server error code',
    httpStatus: 'HTTP status',
    details: 'Details',
    hint: 'Hint',
    requestId: 'Request ID',
  },
  loadData: "Couldn't load data",
  screenNotLoaded: "Couldn't open this screen",
  screenNotLoadedBody: 'Check your connection, then try again.',
  screenBroken: 'This screen stopped working',
  screenBrokenBody: "Try again. If that doesn't help, restart the app.",
  openElsewhere: 'Already open in another tab',
  openElsewhereBody: 'Close the other tab to go on here.',
  phoneDataDamaged: 'Some data on this phone was damaged. What was stored only here may be missing.',
}
