/*
 * Spanish wording for a cloud controller and its attached lights: drafting and saving light
 * settings, sending commands, following their results, importing lights and setting up groups. The
 * texts follow a command in stages, from received through executed to confirmed by the device, and
 * don't treat an earlier stage as proof of a later one. Settings work likewise: a draft, a saved
 * setting and a synced device are three different states. Codes for blocked controls and operation
 * results pick a sentence from the nested maps, so those keys must match the codes exactly. The
 * import is type-only and leaves nothing at run time.
 */
import type { Catalog } from '../message-key'

/**
 * Plural pairs come in two styles: `lightingDefaultsOverridden` has `_one` and `_other`, while
 * `groupSetupConfirm` has `_one` and a bare key. Keep each pair's style, or a count may find no
 * text. The `controlAction` phrases start in lower case because they complete
 * `action_unsupported`: `brightness` with “Luz 1” gives “Con “Luz 1” no se puede ajustar el brillo
 * por ahora.” Each `\n\n` starts a new paragraph in the setup confirmation. Texts that promise no
 * resend, such as `observationCloseHint` and `operationReadHint`, hold only while closing or
 * refreshing stays read-only.
 */
export const controllerCloud: Catalog['controllerCloud'] = {
  loading: 'Cargando el controlador…',
  lightingUnavailable: 'Ahora no se puede probar ni guardar la luz',
  lightingLoading: 'Cargando los ajustes de luz…',
  lightingLoadFailed: 'No se pudieron cargar los ajustes de luz',
  lightingDraftHint:
    'El brillo, la temperatura, la velocidad y el color solo cambian el borrador. Usa “Probar luz” o “Guardar” para aplicarlo.',
  previewLighting: 'Probar luz',
  previewing: 'Probando…',
  previewSent: 'Prueba de luz enviada, sin guardar',
  savedPending: 'Ajustes de luz guardados. Falta sincronizar el dispositivo.',
  savedInSync: 'Ajustes de luz guardados y sincronizados con el dispositivo',
  lightingDraft: 'Borrador sin guardar',
  lightingSaved: 'Ajustes de luz guardados',
  lightingConfiguration: 'Ajustes de luz actuales',
  lightingSyncUnconfirmed:
    'El dispositivo aún no ha confirmado los ajustes de luz. Comprueba su conexión y actualiza el estado.',
  lightingSyncReadFailed:
    'No se pudo leer el estado de la sincronización. Actualiza el estado para reintentarlo.',
  lightingLegacyScene: 'Escena de grupo antigua. Guarda de nuevo para definir los ajustes de cada luz.',
  lightingDefaultsOverridden_one:
    '{{count}} luz del grupo usa un ajuste guardado después. Guarda de nuevo para aplicar los del grupo.',
  lightingDefaultsOverridden_other:
    '{{count}} luces del grupo usan ajustes guardados después. Guarda de nuevo para aplicar los del grupo.',
  lightingLegacyDraft: 'Los últimos ajustes usados son un borrador, sin guardar en el dispositivo',
  lightingDefaultDraft: 'Borrador predeterminado, sin guardar en el dispositivo',
  syncRefresh: 'Actualizar la sincronización',
  syncRefreshing: 'Actualizando estado…',
  syncStatus: {
    empty: 'Sin guardar',
    pending: 'Falta sincronizar el dispositivo',
    in_sync: 'Dispositivo sincronizado',
    blocked: 'No se pudo sincronizar el dispositivo',
  },
  lastLightingLoading: 'Cargando la última luz…',
  lastLightingFailed: 'No se pudo cargar la última luz',
  lastLightingDraft: 'Borrador sin aplicar',
  lastLightingRestored: 'Última luz recuperada',
  lastLightingPartial: 'Luz recuperada en parte',
  lastLightingDefault: 'Luz predeterminada',
  lastLightingStopped: 'Efecto detenido',
  notFound: 'No se encontró el controlador',
  confirmed: 'El dispositivo confirmó su estado',
  accepted: 'Comando recibido. Esperando la respuesta del dispositivo.',
  ambiguous: 'El resultado no está claro. Actualiza el estado para comprobarlo.',
  failed: 'No se pudo completar la acción del controlador',
  noResponse: '“{{name}}” no responde. Revisa que tenga corriente y conexión, e inténtalo de nuevo.',
  notDone: 'No se pudo controlar “{{name}}”. Inténtalo de nuevo.',
  unanswered: 'La nube aún no ha respondido. “{{name}}” todavía puede cambiar.',
  othersObeyed: 'Sin respuesta de {{names}}. Las demás luces sí respondieron.',
  executing: 'Ejecutando…',
  stateUnknown: 'Estado desconocido',
  refreshBeforeControl: 'Actualiza el estado antes de controlar',
  outputSummary: 'Zonas encendidas: {{open}}/{{total}}',
  connectedLights: 'Luces conectadas',
  readOnlyChild: 'Esta luz solo se puede ver',
  noConnectedLights: 'No hay luces conectadas',
  recentOperations: 'Acciones recientes',
  noRecentOperations: 'No hay acciones recientes',
  childTarget: 'Luz conectada',
  closeObservation: 'Dejar de esperar (sin reenviar)',
  observationEnded: 'Espera terminada',
  observationCloseHint:
    'Dejar de esperar no reenvía el comando ni confirma que funcionó. El estado de la luz sigue siendo el que indique el dispositivo.',
  operationReadHint:
    'Actualizar solo lee el resultado y nunca reenvía el comando. Aunque se agote el tiempo, la acción en curso continúa.',
  refreshOperation: 'Actualizar resultado',
  ownerSettingsOnly: 'Solo el propietario del jardín puede cambiar estos ajustes',
  unsupportedPhaseOne: 'La nube aún no admite esta acción',
  controlAction: {
    power: 'encender y apagar',
    brightness: 'ajustar el brillo',
    color: 'ajustar el color',
    temperature: 'ajustar la temperatura de color',
    preview: 'probar la luz',
    effect: 'controlar los efectos',
    'stop-effect': 'detener los efectos',
  },
  controlBlocked: {
    history_unavailable:
      'El historial de acciones del controlador no se ha cargado. Actualiza su estado e inténtalo de nuevo.',
    controller_offline: 'El controlador no tiene conexión. Recupérala e inténtalo de nuevo.',
    controller_connection_unknown:
      'No se sabe si el controlador está conectado. Actualiza el estado del dispositivo e inténtalo de nuevo.',
    group_unavailable:
      'Los datos del grupo no se han cargado o han cambiado. Actualiza el estado del grupo e inténtalo de nuevo.',
    group_changed: 'El grupo ha cambiado. Actualiza el estado del grupo e inténtalo de nuevo.',
    group_sync_pending:
      'El grupo se está sincronizando. Podrás controlarlo cuando los dispositivos lo confirmen.',
    group_sync_failed: 'No se pudo sincronizar el grupo. Revisa su estado y vuelve a sincronizar.',
    group_retiring: 'El grupo se está eliminando y no se puede controlar. Actualiza el estado del grupo.',
    group_configuration_unconfirmed:
      'No todos los dispositivos del grupo están confirmados. Actualiza el estado del grupo e inténtalo de nuevo.',
    operation_in_progress:
      'La acción anterior de “{{name}}” no ha terminado. Espera a que termine e inténtalo de nuevo.',
    operation_unconfirmed:
      'El resultado anterior de “{{name}}” está sin confirmar. Actualiza el resultado antes de intentarlo de nuevo.',
    operation_awaiting_report:
      'La acción anterior de “{{name}}” se ejecutó y falta que el dispositivo confirme su estado. Actualiza el resultado.',
    child_unavailable:
      'Los datos de “{{name}}” en la nube no se han cargado. Actualiza su estado e inténtalo de nuevo.',
    child_offline: '“{{name}}” no tiene conexión. Recupérala e inténtalo de nuevo.',
    child_connection_unknown:
      'No se sabe si “{{name}}” tiene conexión. Actualiza el estado del dispositivo e inténtalo de nuevo.',
    child_binding_missing:
      '“{{name}}” no está vinculado al controlador. Revisa la vinculación y actualiza el estado.',
    child_binding_unconfirmed:
      'La vinculación de “{{name}}” con el controlador está sin confirmar. Revísala y actualiza el estado.',
    child_capabilities_unavailable:
      'No se han cargado las funciones de “{{name}}”. Actualiza su estado e inténtalo de nuevo.',
    action_unsupported: 'Con “{{name}}” no se puede {{action}} por ahora.',
    group_members_unavailable:
      'Los datos de las luces del grupo no se han cargado. Actualiza el estado de los dispositivos y del grupo e inténtalo de nuevo.',
    group_temperature_unavailable:
      'Las luces del grupo no comparten ningún rango de temperatura de color, así que no se puede ajustar en conjunto.',
    state_unavailable:
      'No se pudo confirmar el estado del dispositivo. Actualiza el estado e inténtalo de nuevo.',
  },
  deviceManagement: 'Gestión de dispositivos',
  syncAttached: 'Sincronizar dispositivos conectados',
  syncAttachedTitle: 'Sincronizar luces conectadas',
  syncAttachedHint:
    'Lee las luces TW/RGBTW conectadas al controlador, elige las que quieras e impórtalas a este jardín.',
  readAttached: 'Leer dispositivos conectados',
  readingAttached: 'Leyendo…',
  noAttachedCandidates: 'No hay luces conectadas para importar',
  confirmImport: 'Confirmar importación',
  imported: 'Importada',
  online: {
    online: 'Conectado a la nube',
    offline: 'Sin conexión con la nube',
    unknown: 'Conexión desconocida',
  },
  operation: {
    queued: 'En cola',
    executing: 'En curso',
    execution_timeout: 'Se agotó el tiempo para confirmar la ejecución',
    cancelled: 'Cancelado',
    failed: 'Falló',
    awaiting_report: 'Ejecutado. Esperando el estado del dispositivo.',
    confirmation_timeout: 'Se agotó el tiempo para confirmar el estado del dispositivo',
    confirmation_ended: 'Ejecutado, pero sin confirmar el estado esperado',
    direct_executed: 'Comando ejecutado. El estado es el que indique el dispositivo.',
    recipe_unreported: 'Ejecutado. El dispositivo no informa de las recetas de efectos.',
    group_published: 'Comando enviado al grupo. Efectos de las luces sin confirmar.',
    observation_closed: 'Espera terminada. El resultado se desconoce y el comando no se reenvía.',
    confirmed: 'Confirmado',
    ambiguous: 'Resultado incierto',
  },
  groupUpdateSubmitted: 'Cambio de grupo enviado. Falta que los dispositivos lo confirmen.',
  groupUpdateFailed:
    'El cambio de grupo no se completó. Comprueba la conexión del dispositivo e inténtalo de nuevo.',
  groupSubmitting: 'Enviando el cambio de grupo…',
  groupUncertain: 'El último cambio de grupo está sin confirmar. Repítelo primero.',
  groupSetupNeeded: 'Completa la configuración inicial para controlar las luces en grupo.',
  groupOwnerNeeded: 'Pide al propietario del jardín que complete la configuración inicial de los grupos.',
  groupMembersChanged:
    'Los dispositivos de este grupo han cambiado. Revisa el grupo y sus vinculaciones, y actualiza el estado.',
  groupReadFailed: 'No se pudo leer el estado del grupo. Inténtalo de nuevo.',
  groupWaiting: 'Actualizando los grupos. Falta que los dispositivos lo confirmen.',
  groupWaitingLong:
    'Los dispositivos no han confirmado el cambio de grupo. Comprueba su conexión y actualiza el estado.',
  groupSetupTitle: 'Activar el control por grupos',
  groupSetupConfirm_one:
    'Los grupos de este jardín sustituirán a los que tiene guardados la única luz de este controlador, aunque no esté en ningún grupo.\n\nLos grupos creados en otro lugar para esta luz dejarán de funcionar.\n\nMantén encendidos el controlador y su luz hasta que lo confirmen.',
  groupSetupConfirm:
    'Los grupos de este jardín sustituirán a los que tienen guardados todas las luces de este controlador ({{count}}), también las que no están en ningún grupo.\n\nLos grupos creados en otro lugar para estas luces dejarán de funcionar.\n\nMantén encendidos el controlador y sus luces hasta que lo confirmen.',
  groupSetupConfirmAction: 'Confirmar y sincronizar',
  groupRetryLast: 'Repetir el último cambio',
  groupSetupAction: 'Configurar los grupos',
  groupRetryUpdate: 'Reintentar el cambio de grupo',
  groupRefresh: 'Actualizar el estado del grupo',
  groupConfirmationCount: '{{name}}: {{confirmed}}/{{total}} confirmados',
  groupMemberProgress: '{{name}}: {{status}}',
  previousMember: 'Luz retirada del grupo',
  groupMemberPending: 'Sincronizando',
  groupMemberUnconfirmed: 'El dispositivo no lo ha confirmado. Comprueba su conexión y reinténtalo.',
  groupMemberBlocked: 'Sincronización incompleta. Comprueba la conexión y si el dispositivo lo admite.',
  groupRetrySavedHint:
    'Al reintentar se envían los ajustes guardados y tu borrador se conserva. No se reenvían a los dispositivos confirmados o pendientes.',
}
