/** Shows every way into the preview controller, which needs no hardware. */
export const SHOW_CONTROLLER_STRIP_PREVIEW: boolean = false
