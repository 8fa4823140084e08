/**
 * Holds the English texts for a light controller: drafts and saved lighting, sync, running
 * operations, blocked controls and group setup. The wording keeps sent, accepted, executed and
 * confirmed apart, so an edit mustn't let a text promise more than its key says: `accepted` still
 * waits for the device, and `direct_executed` leaves the state to its report. Names in double
 * braces are filled in later and must stay as spelt. `_one` marks the text for a count of one,
 * beside `_other` or the plain key. The `controlAction` phrases are in lower case to fit
 * mid-sentence, as at `{{action}}` in `action_unsupported`.
 */
export const controllerCloud = {
  loading: 'Loading controller…',
  lightingUnavailable: 'Lighting preview and save are unavailable',
  lightingLoading: 'Loading saved lighting…',
  lightingLoadFailed: 'Saved lighting could not be loaded',
  lightingDraftHint:
    'Brightness, temperature, speed, and color only edit the draft. Use Preview or Save below to apply it.',
  previewLighting: 'Preview lighting',
  previewing: 'Previewing…',
  previewSent: 'Lighting preview sent; not saved',
  savedPending: 'Lighting saved; device sync pending',
  savedInSync: 'Lighting saved and synced to the device',
  lightingDraft: 'Draft; not saved',
  lightingSaved: 'Saved lighting',
  lightingConfiguration: 'Current lighting configuration',
  lightingSyncUnconfirmed:
    "The device hasn't confirmed the saved lighting yet. Check its connection, then refresh.",
  lightingSyncReadFailed: "Couldn't read the sync status. Refresh to try again.",
  lightingLegacyScene: 'Legacy group scene; save again to set member defaults',
  lightingDefaultsOverridden_one:
    "{{count}} member lamp uses a later saved default; save again to apply this group's settings",
  lightingDefaultsOverridden_other:
    "{{count}} member lamps use later saved defaults; save again to apply this group's settings",
  lightingLegacyDraft: 'Last executed settings are a draft; not saved to the device',
  lightingDefaultDraft: 'Default draft; not saved to the device',
  syncRefresh: 'Refresh sync status',
  syncRefreshing: 'Refreshing…',
  syncStatus: {
    empty: 'Not saved',
    pending: 'Device sync pending',
    in_sync: 'Device synced',
    blocked: 'Device sync failed',
  },
  lastLightingLoading: 'Loading the last lighting…',
  lastLightingFailed: "Couldn't load the last lighting",
  lastLightingDraft: 'Draft; not applied',
  lastLightingRestored: 'Last lighting restored',
  lastLightingPartial: 'Last lighting partly restored',
  lastLightingDefault: 'Default lighting',
  lastLightingStopped: 'Effect stopped',
  notFound: 'Controller not found',
  confirmed: 'Device state confirmed',
  accepted: 'Command accepted; waiting for device feedback',
  ambiguous: 'Command outcome is unclear; refresh to verify',
  failed: 'Controller operation failed',
  noResponse: "“{{name}}” didn't respond. Check its power and connection, then try again.",
  notDone: "Couldn't control “{{name}}”. Try again.",
  unanswered: 'No answer from the cloud yet. “{{name}}” may still switch.',
  othersObeyed: "{{names}} didn't respond. The other lights did.",
  executing: 'Running…',
  stateUnknown: 'Status unknown',
  refreshBeforeControl: 'Refresh before controlling',
  outputSummary: '{{open}} / {{total}} zones on',
  connectedLights: 'Connected lights',
  readOnlyChild: 'This light is view-only',
  noConnectedLights: 'No lights connected',
  recentOperations: 'Recent operations',
  noRecentOperations: 'No recent operations',
  childTarget: 'Child light',
  closeObservation: 'End observation (no resend)',
  observationEnded: 'Observation closed',
  observationCloseHint:
    'Ending the wait does not resend the command or confirm success. Light state still follows actual device reports.',
  operationReadHint:
    'Refresh only reads the result and never resends control. A timeout does not end an operation that is still running.',
  refreshOperation: 'Refresh execution result',
  ownerSettingsOnly: 'Only the garden owner can change these settings',
  unsupportedPhaseOne: 'This operation is not supported by the current cloud capability',
  controlAction: {
    power: 'power control',
    brightness: 'brightness adjustment',
    color: 'color adjustment',
    temperature: 'color temperature adjustment',
    preview: 'lighting preview',
    effect: 'lighting effect control',
    'stop-effect': 'stopping lighting effects',
  },
  controlBlocked: {
    history_unavailable:
      "The controller's operation history has not been loaded. Refresh the device and try again.",
    controller_offline: 'The controller is offline. Restore its connection and try again.',
    controller_connection_unknown:
      "The controller's connection status is unknown. Refresh the device status and try again.",
    group_unavailable:
      'Group information has not been loaded or has changed. Refresh the group status and try again.',
    group_changed: 'The group has been updated. Refresh the group status and try again.',
    group_sync_pending:
      'Group membership settings are syncing. Group control will be available after the devices confirm them.',
    group_sync_failed: 'Group membership sync failed. Check the group update status and retry syncing.',
    group_retiring: 'The group is being removed and cannot be controlled. Refresh the group status.',
    group_configuration_unconfirmed:
      'Group membership settings have not been fully confirmed. Refresh the group status and try again.',
    operation_in_progress:
      'The previous operation for “{{name}}” has not finished. Wait for it to finish and try again.',
    operation_unconfirmed:
      'The previous result for “{{name}}” is still unconfirmed. Refresh the execution result before trying again.',
    operation_awaiting_report:
      'The previous operation for “{{name}}” was executed and is awaiting device state confirmation. Refresh the execution result.',
    child_unavailable:
      'Cloud information for “{{name}}” has not been loaded. Refresh the device and try again.',
    child_offline: '“{{name}}” is offline. Restore its connection and try again.',
    child_connection_unknown:
      'The connection status of “{{name}}” is unknown. Refresh the device status and try again.',
    child_binding_missing:
      'The controller attachment for “{{name}}” is missing. Check its binding and refresh.',
    child_binding_unconfirmed:
      'The controller attachment for “{{name}}” has not been confirmed. Check its binding and refresh.',
    child_capabilities_unavailable:
      'Control capabilities for “{{name}}” have not been loaded. Refresh the device and try again.',
    action_unsupported:
      '“{{name}}” does not provide usable {{action}} capability. This action is currently unavailable.',
    group_members_unavailable:
      'Device information for group members has not been loaded. Refresh the devices and group status and try again.',
    group_temperature_unavailable:
      'The group has no usable common color temperature range. A shared color temperature cannot be set.',
    state_unavailable:
      "The device's control status could not be confirmed. Refresh the device and try again.",
  },
  deviceManagement: 'Device management',
  syncAttached: 'Sync attached devices',
  syncAttachedTitle: 'Sync attached lights',
  syncAttachedHint:
    'Read TW/RGBTW lights attached to the controller, select them, then import them into this garden.',
  readAttached: 'Read attached devices',
  readingAttached: 'Reading…',
  noAttachedCandidates: 'No attached lights are available to import',
  confirmImport: 'Confirm import',
  imported: 'Imported',
  online: {
    online: 'Cloud online',
    offline: 'Cloud offline',
    unknown: 'Online state unknown',
  },
  operation: {
    queued: 'Queued',
    executing: 'Running',
    execution_timeout: 'Execution confirmation timed out',
    cancelled: 'Cancelled',
    failed: 'Failed',
    awaiting_report: 'Executed; waiting for device state',
    confirmation_timeout: 'Device state confirmation timed out',
    confirmation_ended: 'Executed, but target state was not confirmed',
    direct_executed: 'Command executed; device state still depends on its report',
    recipe_unreported: 'Executed; the device does not report effect recipes',
    group_published: 'Group command published; member effects unconfirmed',
    observation_closed: 'Observation closed; execution remains unknown. No command replay',
    confirmed: 'Confirmed',
    ambiguous: 'Outcome unclear',
  },
  groupUpdateSubmitted: 'Group update submitted. Waiting for the devices to confirm.',
  groupUpdateFailed: 'The group update did not complete. Check the device connection and retry.',
  groupSubmitting: 'Submitting group update…',
  groupUncertain: 'Your last group change is not confirmed. Retry that change first.',
  groupSetupNeeded: 'Complete the initial setup to control the lights as a group.',
  groupOwnerNeeded: 'Ask the yard owner to complete the initial group setup.',
  groupMembersChanged:
    'Devices in this group have changed. Check their bindings and group members, then refresh.',
  groupReadFailed: 'Unable to read the group status. Please try again.',
  groupWaiting: 'Updating groups. Waiting for the devices to confirm.',
  groupWaitingLong: 'The devices have not confirmed the group update. Check their connection and refresh.',
  groupSetupTitle: 'Enable group control',
  groupSetupConfirm_one:
    'The group settings in this yard will replace the existing device membership of the only light under this controller, even if it is ungrouped.\n\nGroups made elsewhere for this light will stop working.\n\nKeep the controller and its light powered on until they confirm.',
  groupSetupConfirm:
    'The group settings in this yard will replace the existing device memberships of all {{count}} lights under this controller, including ungrouped lights.\n\nGroups made elsewhere for these lights will stop working.\n\nKeep the controller and its lights powered on until they confirm.',
  groupSetupConfirmAction: 'Confirm and sync',
  groupRetryLast: 'Retry last change',
  groupSetupAction: 'Complete group setup',
  groupRetryUpdate: 'Retry group update',
  groupRefresh: 'Refresh group status',
  groupConfirmationCount: '{{name}}: {{confirmed}}/{{total}} confirmed',
  groupMemberProgress: '{{name}}: {{status}}',
  previousMember: 'Previous group member',
  groupMemberPending: 'Synchronizing',
  groupMemberUnconfirmed: 'Device has not confirmed; check its connection and retry',
  groupMemberBlocked: 'Sync incomplete; check connectivity and device support',
  groupRetrySavedHint:
    'Retry saved configuration and keep your draft. Confirmed and pending devices will not be sent again.',
}
