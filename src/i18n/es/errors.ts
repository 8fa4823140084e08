/*
 * Spanish text for general failures: data or screens that don't load, a screen that breaks, the
 * app open in a second tab, and damaged data on the phone. The nested labels caption the technical
 * details of an error, such as its codes and request ID.
 */
import type { Catalog } from '../message-key'

/**
 * Screen failures come in two kinds with different advice: one that could not open suggests
 * checking the connection, while one that stopped working suggests a retry and then restarting the
 * app.
 */
export const errors: Catalog['errors'] = {
  generic: 'Algo salió mal',
  labels: {
    errorCode: 'Código de error',
    serverCode: 'Código de error del servidor',
    httpStatus: 'Estado HTTP',
    details: 'Detalles',
    hint: 'Sugerencia',
    requestId: 'ID de la solicitud',
  },
  loadData: 'No se pudieron cargar los datos',
  screenNotLoaded: 'No se pudo abrir la pantalla',
  screenNotLoadedBody: 'Revisa tu conexión e inténtalo de nuevo.',
  screenBroken: 'Esta pantalla dejó de funcionar',
  screenBrokenBody: 'Inténtalo de nuevo. Si no ayuda, reinicia la app.',
  openElsewhere: 'La app ya está abierta en otra pestaña',
  openElsewhereBody: 'Cierra la otra pestaña para seguir aquí.',
  phoneDataDamaged:
    'Se dañaron algunos datos de este teléfono. Puede faltar lo que solo estaba guardado aquí.',
}
