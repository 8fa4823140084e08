/** Before the database is opened. Only browsers have to wait. */
export const untilDatabaseFilesAreFree: () => Promise<void> = async () => {}
