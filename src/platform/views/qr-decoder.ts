/** Whether codes can be read in the camera's picture yet. */
export type UseQrDecoder = () => boolean

/** Phones bring their own decoder. */
export const useQrDecoder: UseQrDecoder = () => true
