/*
 * Spanish texts for the list of irrigation programs, which tells apart what runs on the device,
 * what still waits for a sync and what exists only on the phone. The program on the device goes on
 * until another is synced, so `keepsRunning` explains how to stop watering by a pause and
 * `keepsRunningNoPause` by turning off zones.
 */
import type { Catalog } from '../../message-key'

/**
 * `everyNDays_one` drops the number: a count of 1 gives "Cada día", 3 gives "Cada 3 días".
 */
export const programs: Catalog['tidro']['programs'] = {
  title: 'Programas de riego del dispositivo',
  noStartTimes: 'Sin horas de inicio',
  onDevice: 'En el dispositivo',
  pending: 'Por sincronizar',
  local: 'Programa local',
  keepsRunning:
    'El programa {{tag}} sigue en marcha hasta que sincronices otro. Para dejar de regar, pausa el riego.',
  keepsRunningNoPause:
    'El programa {{tag}} sigue en marcha hasta que sincronices otro. Para dejar de regar, desactiva sus zonas en la pestaña Zonas.',
  replaceTitle: '¿Sustituir el programa {{tag}} de este teléfono?',
  replaceBody: 'El dispositivo tiene otro programa {{tag}}. Para conservar el tuyo, guarda antes una copia.',
  replace: 'Sustituir',
  conflictTitle: 'El programa tiene un conflicto',
  conflictBody: 'Abre la vista previa para ver las fechas, zonas y horas en conflicto.',
  readOnlyBody:
    'Los invitados pueden ver los programas y la vista previa, pero no cambiar de programa, editar ni sincronizar.',
  syncing: 'Sincronizando',
  previewSync: 'Revisar y sincronizar',
  saveBackup: 'Guardar copia',
  everyDay: 'Cada día',
  weekly: 'Cada semana: {{days}}',
  noneSelected: 'Ninguno',
  everyNDays_one: 'Cada día',
  everyNDays: 'Cada {{count}} días',
  evenCalendarDays: 'Días pares',
  oddCalendarDays: 'Días impares',
  noZones: 'Sin zonas seleccionadas',
}
