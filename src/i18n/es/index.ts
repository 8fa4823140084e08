/*
 * Gathers the Spanish sections into one catalog object. Each section is a constant from its own
 * module, annotated with its slice of Catalog, so a wrong key shows up in the module that holds
 * it. The full Catalog annotation on the assembled object then checks that the sections fit
 * together. Most modules supply one section, but light-scenes supplies six, each placed at the top
 * level and not nested under a shared key.
 */
import type { Catalog } from '../message-key'
import { areas } from './areas'
import { auth } from './auth'
import { automation } from './automation'
import { automationUpdates } from './automation-updates'
import { channelTypes } from './channel-types'
import { common } from './common'
import { connection } from './connection'
import { controllerCloud } from './controller-cloud'
import { delivery } from './delivery'
import { deviceErrors } from './device-errors'
import { deviceRemoval } from './device-removal'
import { deviceUpdates } from './device-updates'
import { devices } from './devices'
import { effects } from './effects'
import { errors } from './errors'
import { espTouch } from './esp-touch'
import { executionUpdates } from './execution-updates'
import { feedback } from './feedback'
import { groupExecution } from './group-execution'
import { groups } from './groups'
import { home } from './home'
import { language } from './language'
import { legal } from './legal'
import { light } from './light'
import {
  lightSceneApplying,
  lightSceneCategories,
  lightSceneFilters,
  lightScenes,
  lightScenesEmpty,
  lightScenesRunning,
} from './light-scenes'
import { management } from './management'
import { mcl } from './mcl'
import { me } from './me'
import { members } from './members'
import { mock } from './mock'
import { org } from './org'
import { power } from './power'
import { protection } from './protection'
import { roles } from './roles'
import { rudidevLight } from './rudidev-light'
import { sceneExecution } from './scene-execution'
import { sceneHub } from './scene-hub'
import { scenes } from './scenes'
import { schedule } from './schedule'
import { settings } from './settings'
import { stripCloud } from './strip-cloud'
import { tabs } from './tabs'
import { tidro } from './tidro'
import { timezones } from './timezones'
import { unifiedGroup } from './unified-group'
import { wifiPermission } from './wifi-permission'
import { yards } from './yards'

/**
 * Shorthand properties make each imported name double as the catalog key, so renaming a constant
 * also renames its section and breaks the match with Catalog. A new section needs its own
 * constant, an import and an entry here; importing it alone leaves it out of the catalog. The
 * order of entries differs from the order of imports and has no effect on lookup by key. Values
 * are placed by reference, not copied, so es.errors and the constant exported by the errors module
 * are the same object.
 */
export const es: Catalog = {
  language,
  tabs,
  settings,
  legal,
  errors,
  feedback,
  deviceErrors,
  deviceRemoval,
  wifiPermission,
  lightScenes,
  lightSceneFilters,
  lightSceneCategories,
  lightScenesEmpty,
  lightScenesRunning,
  lightSceneApplying,
  auth,
  common,
  connection,
  roles,
  areas,
  power,
  effects,
  home,
  devices,
  channelTypes,
  timezones,
  yards,
  protection,
  delivery,
  org,
  me,
  management,
  scenes,
  sceneExecution,
  groupExecution,
  executionUpdates,
  automation,
  members,
  schedule,
  groups,
  light,
  tidro,
  espTouch,
  mcl,
  automationUpdates,
  deviceUpdates,
  controllerCloud,
  mock,
  rudidevLight,
  stripCloud,
  sceneHub,
  unifiedGroup,
}
