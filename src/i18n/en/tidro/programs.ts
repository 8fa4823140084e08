/**
 * English wording for irrigation programs: where a program stands between phone and device, how
 * its days are described, and what reading or syncing does. Reading from the device replaces the
 * draft in that slot, which is why the text advises a backup first. The two `keepsRunning` texts
 * differ in how to stop watering, so the one that mentions pausing fits only where pausing exists.
 * An interval of 1 reads “Every day” through `everyNDays_one`, and 3 reads “Every 3 days”.
 */
export const programs = {
  title: 'Device irrigation programs',
  noStartTimes: 'No start times set',
  onDevice: 'On device',
  pending: 'Waiting to sync',
  local: 'Local program',
  keepsRunning:
    'Program {{tag}} keeps running until another program is synced. To stop watering, pause irrigation.',
  keepsRunningNoPause:
    'Program {{tag}} keeps running until another program is synced. To stop watering, disable its zones on the Sites tab.',
  readTitle: 'Read the program from the device?',
  readBody:
    "It replaces the draft in its slot. To keep changes that you haven't synced, save a backup first.",
  conflictTitle: 'Schedule has a conflict',
  conflictBody: 'Open sync preview to see conflicting dates, zones, and times.',
  readOnlyBody: 'Guests can view programs and preview, but cannot switch, edit, or sync.',
  syncing: 'Syncing',
  previewSync: 'Preview and sync',
  saveBackup: 'Save backup',
  everyDay: 'Every day',
  weekly: 'Weekly {{days}}',
  noneSelected: 'None',
  everyNDays_one: 'Every day',
  everyNDays: 'Every {{count}} days',
  evenCalendarDays: 'Even days',
  oddCalendarDays: 'Odd days',
  noZones: 'No zones selected',
}
