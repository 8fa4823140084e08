// The doors to what is finished but not offered yet. Behind a shut one, files begin with "The app doesn't use this yet".

/** A light controller to try, which needs no hardware. */
export const SHOW_CONTROLLER_STRIP_PREVIEW: boolean = false

/** A light strip to try, which needs none either. */
export const SHOW_SIMULATED_STRIP: boolean = false

/** Groups of lamps on several controllers. Nothing keeps them yet. */
export const SHOW_UNIFIED_GROUPS: boolean = false

/** The gardens of a build without a backend. */
export const SHOW_DEMO_GARDENS: boolean = false
