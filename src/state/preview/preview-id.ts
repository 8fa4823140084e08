// The app doesn't use this yet.

/** Of the controller that can be tried without hardware. */
export const PREVIEW_MULTI_CHANNEL_LIGHT_ID = 'preview-multi-channel-light'
