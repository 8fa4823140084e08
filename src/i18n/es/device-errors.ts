/*
 * Maps device setup error codes to Spanish text, covering Bluetooth, PIN entry, device identity
 * and cloud registration. Every entry has the same two parts: a short title naming the problem and
 * a message that explains it or gives the next step. Keys are the codes themselves in snake_case,
 * so they are lookup values and must not be translated or restyled. Nothing is computed here;
 * choosing an entry for a failure, including the general fallback one, is left to the code that
 * reads the table.
 */
import type { Catalog } from '../message-key'

/**
 * Several codes share a title and differ only in the advice, so compare neighbours before editing.
 * A denied Bluetooth permission says to allow it and search again, while a blocked one says access
 * is off and must be turned on in system settings. The missing service and missing characteristic
 * entries differ in just the part that failed to match. Ownership has three cases:
 * device_already_added means the current garden, the two owned_by_another_workspace codes mean
 * another garden of the same account and carry identical text, and device_already_bound leaves
 * open whose garden it is. PIN texts agree on exactly 4 digits, so 123 and 12345 are both invalid.
 */
export const deviceErrors: Catalog['deviceErrors'] = {
  bad_request: {
    title: 'Datos de vinculación no válidos',
    message:
      'Los datos de vinculación no son válidos. Cierra la configuración y vuelve a buscar el dispositivo.',
  },
  fallback: {
    title: 'No se pudo conectar con el dispositivo',
    message: 'Comprueba que el dispositivo esté encendido y cerca, e inténtalo de nuevo.',
  },
  ble_permission_denied: {
    title: 'Se necesita permiso de Bluetooth',
    message: 'Permite que la app use Bluetooth en los ajustes del sistema y busca de nuevo.',
  },
  ble_permission_blocked: {
    title: 'Se necesita permiso de Bluetooth',
    message: 'El acceso a Bluetooth está desactivado. Actívalo en los ajustes del sistema.',
  },
  ble_powered_off: {
    title: 'El Bluetooth está desactivado',
    message: 'Activa el Bluetooth y vuelve a buscar dispositivos cercanos.',
  },
  ble_location_services_disabled: {
    title: 'La ubicación está desactivada',
    message:
      'Activa la ubicación en los ajustes del teléfono y vuelve a buscar. Esta versión de Android la necesita para encontrar dispositivos Bluetooth.',
  },
  ble_state_initializing: {
    title: 'El Bluetooth se está iniciando',
    message: 'El Bluetooth del sistema aún se está iniciando. Inténtalo en un momento.',
  },
  ble_operation_timeout: {
    title: 'La conexión tardó demasiado',
    message: 'Acércate al dispositivo y comprueba que siga visible.',
  },
  ble_missing_service: {
    title: 'Dispositivo no compatible',
    message:
      'Los servicios de este dispositivo no corresponden al protocolo que admite la app. Revisa el modelo o el firmware.',
  },
  ble_missing_characteristic: {
    title: 'Dispositivo no compatible',
    message:
      'Las características de este dispositivo no corresponden al protocolo que admite la app. Revisa el modelo o el firmware.',
  },
  ble_protocol_version_mismatch: {
    title: 'El firmware de la tira no es compatible',
    message: 'El firmware del dispositivo no es compatible con la app. Actualízalo y vuelve a conectar.',
  },
  ble_firmware_version_invalid: {
    title: 'No se pudo leer la versión del firmware de la tira',
    message:
      'No se pudo leer la versión del dispositivo. Vuelve a conectarlo y, si continúa, revisa el firmware.',
  },
  orvoble_session_not_initialized: {
    title: 'No se pudo preparar la tira de luces',
    message:
      'No se pudieron leer las funciones de la tira. Revisa la versión de firmware y vuelve a conectar.',
  },
  ble_hardware_mac_missing: {
    title: 'MAC del dispositivo no disponible',
    message:
      'La señal del dispositivo no incluye una MAC válida. Vuelve a ponerlo en modo de emparejamiento y búscalo de nuevo.',
  },
  tidro_advertisement_invalid: {
    title: 'No se pudo identificar el controlador',
    message:
      'No se reconoció el modelo del controlador por su señal de Bluetooth. Vuelve a ponerlo en modo de emparejamiento.',
  },
  tidro_pin_required: {
    title: 'Se necesita el PIN del dispositivo',
    message: 'Escribe el PIN actual de 4 dígitos del dispositivo y vuelve a conectar.',
  },
  tidro_pin_challenge_cancelled: {
    title: 'Verificación del PIN cancelada',
    message: 'Escribe el PIN del dispositivo y vuelve a conectar.',
  },
  invalid_legacy_pin: {
    title: 'Formato de PIN no válido',
    message: 'El PIN del dispositivo debe tener exactamente 4 dígitos.',
  },
  device_already_added: {
    title: 'El dispositivo ya está añadido',
    message: 'Este dispositivo ya está en el jardín actual.',
  },
  ble_locator_owned_by_another_workspace: {
    title: 'El dispositivo pertenece a otro jardín',
    message: 'Este dispositivo ya está en otro jardín de esta cuenta. Elimínalo allí primero.',
  },
  stable_device_owned_by_another_workspace: {
    title: 'El dispositivo pertenece a otro jardín',
    message: 'Este dispositivo ya está en otro jardín de esta cuenta. Elimínalo allí primero.',
  },
  cloud_binding_owner_required: {
    title: 'Se necesita al propietario del jardín',
    message:
      'Las tiras de luces deben vincularse antes a la nube. Cambia a la cuenta del propietario del jardín e inténtalo de nuevo.',
  },
  cloud_onboarding_unavailable: {
    title: 'Configuración en la nube no disponible',
    message: 'Por ahora no se pueden añadir dispositivos. Inténtalo más tarde.',
  },
  invalid_mac_address: {
    title: 'MAC del dispositivo no válida',
    message: 'Vuelve a buscar el dispositivo y usa la MAC que transmite.',
  },
  invalid_serial_number: {
    title: 'SN del dispositivo no válido',
    message: 'Comprueba el SN impreso en la etiqueta o en la caja del dispositivo e inténtalo de nuevo.',
  },
  device_not_found: {
    title: 'El dispositivo no está en la nube',
    message: 'Comprueba el SN o la MAC y que el dispositivo esté registrado en la nube.',
  },
  device_identity_ambiguous: {
    title: 'Identidad duplicada en la nube',
    message:
      'El identificador corresponde a varios dispositivos. Se detuvo la configuración; ponte en contacto con soporte para resolverlo.',
  },
  device_product_mismatch: {
    title: 'El producto del dispositivo cambió',
    message: 'El producto registrado en la nube ya no corresponde a esta tira. Vuelve a buscarla.',
  },
  device_tag_mismatch: {
    title: 'La MAC del dispositivo cambió',
    message: 'La identidad en la nube ya no coincide con la del dispositivo encontrado. Vuelve a buscarlo.',
  },
  device_already_bound: {
    title: 'El dispositivo ya está vinculado',
    message: 'Este dispositivo ya está en un jardín. Si es el tuyo, búscalo en Inicio.',
  },
  unauthenticated: {
    title: 'Sesión caducada',
    message: 'Inicia sesión de nuevo antes de añadir el dispositivo.',
  },
  forbidden: {
    title: 'Permiso denegado',
    message: 'Esta cuenta o esta área no puede vincular el dispositivo.',
  },
  runtime_unavailable: {
    title: 'Nube de dispositivos no disponible',
    message: 'No hay conexión. Revisa tu red e inténtalo de nuevo.',
  },
  internal_error: {
    title: 'Falló la configuración en la nube',
    message: 'El servicio no pudo añadir el dispositivo. Inténtalo más tarde.',
  },
}
