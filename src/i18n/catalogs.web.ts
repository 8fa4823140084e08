import type { LoadCatalogs } from './catalogs'

/** A browser fetches each language by itself, so that the first picture stands sooner. */
export const loadCatalogs: LoadCatalogs = async (language) => {
  switch (language) {
    case 'zh':
      return import('./zh')
    case 'en':
      return import('./en')
    case 'es':
      return import('./es')
  }
}
