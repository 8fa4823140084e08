/*
 * Spanish messages for the outcome of user actions, covering sign-in, permissions, input,
 * conflicts, device replies and connectivity. Most name the problem and then give one thing to do,
 * such as retrying, reloading or asking the garden's owner. Unlike the device setup errors, which
 * split title and message, each entry here is a single string that must make sense alone.
 */
import type { Catalog } from '../message-key'

/**
 * Some near-duplicates call for different actions. forbidden reports a lack of permission, while
 * ownerRequired says the owner must do the action. operationPending tells the user to refresh the
 * state or retry the same request, since the earlier action is still unconfirmed and may yet take
 * effect. timeZoneChanged asks for the schedules to be reloaded before saving, whereas conflict
 * covers changed information in general. refreshUnavailable states that data loaded earlier is
 * still there, so it fits a failed reload and not a failed first load.
 */
export const feedback: Catalog['feedback'] = {
  operationFailed: 'No se pudo completar la acción. Inténtalo más tarde.',
  sessionExpired: 'Tu sesión caducó. Inicia sesión de nuevo para continuar.',
  signInRequired: 'Inicia sesión',
  signInAgain: 'Iniciar sesión de nuevo',
  invalidCredentials: 'La cuenta o la contraseña no son correctas. Revísalas e inténtalo de nuevo.',
  emailNotConfirmed:
    'Verifica tu correo antes de iniciar sesión. Para recibir otro código, crea la cuenta de nuevo.',
  accountExists: 'Esta cuenta ya existe. Inicia sesión o restablece la contraseña.',
  accountUnknown: 'Ninguna cuenta usa este correo. Revísalo o crea una cuenta.',
  codeInvalid: 'El código no es correcto o ha caducado. Revísalo o pide uno nuevo.',
  tooManyRequests: 'Demasiados intentos. Inténtalo más tarde.',
  forbidden: 'No tienes permiso. Habla con el propietario del jardín.',
  ownerRequired: 'Pide al propietario del jardín que haga esta acción.',
  networkUnavailable: 'No hay conexión. Revisa tu red e inténtalo de nuevo.',
  invalidInput: 'Hay datos que no son válidos. Revísalos e inténtalo de nuevo.',
  notFound: 'Esta información ya no está disponible. Recarga los datos e inténtalo de nuevo.',
  deviceNotFound: 'No se encontró el dispositivo. Comprueba su número de serie y que esté registrado.',
  alreadyBound: 'Este dispositivo ya está vinculado. Elimina antes esa vinculación.',
  identityAmbiguous: 'Los datos del dispositivo no coinciden. Ponte en contacto con soporte.',
  conflict: 'La información ha cambiado. Recarga los datos e inténtalo de nuevo.',
  timeZoneChanged: 'La zona horaria del jardín cambió. Vuelve a cargar los horarios antes de guardar.',
  operationPending:
    'La acción anterior sigue sin confirmarse. Actualiza su estado o reintenta la misma solicitud.',
  deviceTimeout: 'El dispositivo no respondió. Comprueba que tenga corriente, acércate y reinténtalo.',
  deviceDisconnected: 'Conecta el dispositivo antes de volver a intentarlo.',
  bluetoothPermission: 'Permite el acceso a Bluetooth en Ajustes e inténtalo de nuevo.',
  bluetoothOff: 'Activa el Bluetooth e inténtalo de nuevo.',
  permissionRequired: 'Concede el permiso necesario en Ajustes e inténtalo de nuevo.',
  settingsRequired: 'Cambia los ajustes del sistema',
  refreshUnavailable: 'No se pudo volver a cargar. La información cargada antes sigue disponible.',
}
