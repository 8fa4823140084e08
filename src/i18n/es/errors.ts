import type { Catalog } from '../message-key'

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
}
