/*
 * Spanish text for sending the phone's current Wi-Fi details to an ESP device over the local
 * network. It runs from the preparation hints and the password field through progress to success
 * or failure, with the failure reasons nested under errors. The texts present it as a standalone
 * tool that doesn't bind a device, so success wording must not suggest that anything was added to
 * the garden.
 */
import type { Catalog } from '../message-key'

/**
 * Any compatible ESP device nearby in setup mode could receive the Wi-Fi details, so broadcastBody
 * asks the user to check that just the intended one is in that mode. For the same reason both
 * success texts say the reply may not come from this controller; successWithIp adds the address
 * through {{ip}}. Guests may read the instructions but not send. Closing is refused while a setup
 * runs until it is cancelled. Under errors, timeout points to setup mode, while noResponse also
 * points to the password.
 */
export const espTouch: Catalog['espTouch'] = {
  section: 'Configuración de red',
  title: 'Configurar el Wi-Fi',
  hint: 'Envía el Wi-Fi actual a un dispositivo ESP en modo de configuración',
  sheetHint: 'Es una herramienta independiente y no vincula ningún dispositivo',
  broadcastTitle: 'Envío por la red local',
  broadcastBody:
    'Comprueba que solo el dispositivo deseado esté en modo de configuración. Cualquier dispositivo compatible cercano en ese modo podría recibir los datos de este Wi-Fi.',
  readOnlyTitle: 'Se necesita permiso de gestión',
  readOnlyBody: 'Los invitados pueden leer estas instrucciones, pero no enviar los datos del Wi-Fi.',
  currentWifi: 'Wi-Fi actual',
  noWifi: 'Wi-Fi actual no disponible',
  readingWifi: 'Leyendo el Wi-Fi actual…',
  refreshWifi: 'Actualizar el Wi-Fi actual',
  password: 'Contraseña del Wi-Fi',
  showPassword: 'Mostrar contraseña',
  hidePassword: 'Ocultar contraseña',
  pairingHint:
    'Antes de empezar, pon el dispositivo ESP en modo de configuración y mantén este teléfono conectado al Wi-Fi que quieras usar.',
  start: 'Iniciar la configuración',
  cancel: 'Cancelar la configuración',
  provisioning: 'Enviando los datos del Wi-Fi y esperando la respuesta del dispositivo…',
  busyCloseBlocked: 'Cancela la configuración antes de cerrar',
  successTitle: 'Un dispositivo respondió',
  successBody:
    'Un dispositivo ESP compatible confirmó la configuración, pero puede que no sea este controlador de 3 zonas.',
  successWithIp:
    'Un dispositivo ESP compatible confirmó la configuración con la dirección {{ip}}, pero puede que no sea este controlador de 3 zonas.',
  failedTitle: 'La configuración no terminó',
  errors: {
    nativeUnavailable: 'Esta versión no incluye el módulo ESPTouch. Reinstala la app completa.',
    locationPermission:
      'Para leer el Wi-Fi actual se necesita el permiso de Wi-Fi cercano o de ubicación. Concédelo e inténtalo de nuevo.',
    localNetworkPermission:
      'ESPTouch necesita el permiso de red local. Concédelo en los ajustes del sistema.',
    wifiUnavailable:
      'No se pudieron leer el nombre del Wi-Fi ni el BSSID. Conéctate al Wi-Fi que quieras usar e inténtalo de nuevo.',
    taskRunning: 'Ya hay otra configuración en curso.',
    taskCreation: 'No se pudo iniciar ESPTouch. Inténtalo de nuevo.',
    cancelled: 'Configuración cancelada.',
    timeout:
      'Ningún dispositivo respondió a tiempo. Comprueba que esté en modo de configuración e inténtalo de nuevo.',
    noResponse:
      'Ningún dispositivo confirmó la configuración. Comprueba la contraseña y el modo de configuración.',
    unknown: 'La configuración falló de forma inesperada. Inténtalo de nuevo.',
  },
}
