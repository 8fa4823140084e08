/*
 * Spanish text for deleting a device from the cloud: the warning, a summary of what still depends
 * on the device, the reasons that block deletion and the typed confirmation. The summary lines
 * carry named placeholders in double braces, which must keep their spelling because they are
 * filled by name. The nested blockers are keyed by reason and tell the user what to clear first or
 * when to check again.
 */
import type { Catalog } from '../message-key'

/**
 * Deletion leaves schedules, scenes and outputs running on the device, which is why the warning
 * asks to cut its power or remove it first. Counts follow their labels, so no plural form is
 * needed: 1 binding, 0 children and 3 schedules give "Vinculaciones 1 · Dispositivos secundarios 0
 * · Horarios 3".
 */
export const deviceRemoval: Catalog['deviceRemoval'] = {
  title: 'Eliminar dispositivo',
  warning:
    'Al eliminarlo de la nube, el dispositivo conserva sus horarios y escenas, y sus salidas no se apagan. Puede seguir ejecutándolos sin conexión: desconéctalo de la corriente o retíralo antes.',
  uses: 'Vinculaciones {{bindings}} · Dispositivos secundarios {{children}} · Horarios {{schedules}}',
  references: 'En grupos {{groups}} · En escenas {{scenes}}',
  unfinished: 'Comandos pendientes {{commands}} · Procesos pendientes {{processes}}',
  typeName: 'Escribe “{{name}}” para confirmar',
  isDisconnected: 'Ya está sin corriente o retirado',
  blockers: {
    child_devices: 'Todavía no se puede eliminar un controlador que tiene luces',
    scene_references: 'Primero quítalo de sus escenas',
    group_references: 'Primero quítalo de sus grupos',
    commands_unresolved: 'Tiene comandos pendientes. Vuelve a comprobarlo más tarde.',
    lifecycle_unresolved: 'Tiene procesos pendientes. Vuelve a comprobarlo más tarde.',
    binding_ambiguous: 'Algo falla en su vinculación. Vuelve a comprobarlo.',
  },
  readAgain: 'Comprobar de nuevo',
  reading: 'Comprobando…',
  confirm: 'Eliminar',
  deleting: 'Eliminando…',
  failed: 'No se pudo completar. Inténtalo más tarde.',
}
