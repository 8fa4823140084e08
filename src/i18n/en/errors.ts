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
}
