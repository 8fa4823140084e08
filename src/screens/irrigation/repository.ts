import { TidroRepository } from '../../irrigation'

/** The one that all screens of irrigation controllers share. */
export const tidroRepository = new TidroRepository()
