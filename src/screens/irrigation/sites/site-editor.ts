// One site's name, photo and manual duration. What the user has changed stays apart from what is stored, so that reading
// the site again takes nothing away: the camera sends the app to the background, and the screen reads anew on return.

import { createStore } from 'zustand'
import { recordErrorDiagnostic } from '../../../cloud'
import { tx } from '../../../i18n'
import {
  clampManualDuration,
  lastDownloadedProgram,
  type TidroProgram,
  type TidroRepository,
  type TidroSettingsSnapshot,
  type TidroSite,
  type TidroSiteChanges,
} from '../../../irrigation'
import type { Files } from '../../../platform/files'
import type { PhotoSource, PickPhoto, TakeKeptPhoto } from '../../../platform/photos'
import { devicePhotoFolder, storedPhotoPath } from '../../../platform/stored-photo'
import type { ReportError } from '../../../state/error-feedback'
import type { ToastState } from '../../../state/toast'
import { friendlyError } from '../tidro'

export type SiteEdits = Partial<Pick<TidroSite, 'name' | 'photoPath' | 'manualDurationSeconds'>>

export type SiteEditor = {
  loading: boolean
  saving: boolean
  /** As it is stored; null when the controller has no such site. */
  site: TidroSite | null
  /** What differs from it on the screen. */
  edits: SiteEdits
  /** As the phone last stored them. */
  settings: TidroSettingsSnapshot | null
  /** The program that the controller runs. */
  program: TidroProgram | null

  load(): Promise<void>
  /** What is still being read is of no use any more. */
  dropLoads(): void
  edit(edits: SiteEdits): void
  pickPhoto(source: PhotoSource): Promise<void>
  save(): Promise<void>
}

export type SiteEditorDependencies = {
  deviceId: string
  siteNumber: number
  repository: Pick<TidroRepository, 'listSites' | 'listConfirmedPrograms' | 'getSettings' | 'updateSite'>
  canEdit(): boolean
  files: Pick<Files, 'documentsFolder' | 'makeFolder' | 'copy'>
  pickPhoto: PickPhoto
  takeKeptPhoto: TakeKeptPhoto
  notify: ToastState['notify']
  reportError: ReportError
  now?: () => number
}

export const createSiteEditor = (dependencies: SiteEditorDependencies) =>
  createStore<SiteEditor>()((set, get) => {
    const { deviceId, siteNumber, repository, canEdit, notify, reportError } = dependencies
    const photoSubject = `${deviceId}/${siteNumber}`
    let loads = 0

    async function receivePhoto(photoToCome: ReturnType<PickPhoto>) {
      try {
        const photo = await photoToCome
        if (photo) get().edit({ photoPath: await keepPhoto(dependencies, photo) })
      } catch (error) {
        recordErrorDiagnostic(error)
        const isRefused = error instanceof Error && error.message === 'camera_permission_denied'
        const key = isRefused ? 'tidro.picker.cameraPermission' : 'tidro.picker.photoFailed'
        notify(tx(key), { variant: 'error' })
      }
    }

    return {
      loading: true,
      saving: false,
      site: null,
      edits: {},
      settings: null,
      program: null,

      async load() {
        const ownLoad = ++loads
        set({ loading: true })
        try {
          const [sites, confirmedPrograms, settings] = await Promise.all([
            repository.listSites(deviceId),
            repository.listConfirmedPrograms(deviceId),
            repository.getSettings(deviceId),
          ])
          if (ownLoad !== loads) return
          const site = sites.find(({ number }) => number === siteNumber) ?? null
          set({ site, settings, program: lastDownloadedProgram(confirmedPrograms) })
          if (site && canEdit()) await receivePhoto(dependencies.takeKeptPhoto(photoSubject))
        } catch (error) {
          if (ownLoad !== loads) return
          reportError(error, { message: tx('tidro.siteDetail.readFailed', { error: friendlyError(error) }) })
        } finally {
          if (ownLoad === loads) set({ loading: false })
        }
      },

      dropLoads: () => void loads++,

      edit: (edits) => set({ edits: { ...get().edits, ...edits } }),

      async pickPhoto(source) {
        if (!get().site || !canEdit()) return
        await receivePhoto(dependencies.pickPhoto(source, photoSubject))
      },

      async save() {
        const { site, edits, saving } = get()
        if (!site || saving || !canEdit()) return
        const changes = changesOf(site, edits)
        if (changes.name === '') return
        set({ saving: true })
        try {
          await repository.updateSite(deviceId, changes)
          // What was changed during the saving is still to be saved.
          const stillEdited = Object.entries(get().edits).filter(
            ([field, value]) => edits[field as keyof SiteEdits] !== value,
          )
          set({ site: { ...(get().site ?? site), ...changes }, edits: Object.fromEntries(stillEdited) })
          notify(tx('tidro.siteDetail.saved'))
        } catch (error) {
          reportError(error, { message: tx('tidro.siteDetail.saveFailed', { error: friendlyError(error) }) })
        } finally {
          set({ saving: false })
        }
      },
    }
  })

export const hasUnsavedEdits = ({ site, edits }: Pick<SiteEditor, 'site' | 'edits'>): boolean => {
  const { number: _, ...changes } = site ? changesOf(site, edits) : { number: 0 }
  return Object.keys(changes).length > 0
}

/** Only these are written: another screen may be changing the rest. */
function changesOf(site: TidroSite, edits: SiteEdits): TidroSiteChanges {
  const wanted = {
    name: (edits.name ?? site.name).trim(),
    photoPath: edits.photoPath === undefined ? site.photoPath : edits.photoPath,
    manualDurationSeconds: clampManualDuration(edits.manualDurationSeconds ?? site.manualDurationSeconds),
  }
  const changed = Object.entries(wanted).filter(([field, value]) => site[field as keyof SiteEdits] !== value)
  return { number: site.number, ...Object.fromEntries(changed) }
}

/** Every photo gets a file of its own; they all go with the controller. */
async function keepPhoto(
  { deviceId, siteNumber, files, now = Date.now }: SiteEditorDependencies,
  { uri, fileName }: { uri: string; fileName: string | null },
): Promise<string> {
  const extension =
    fileName
      ?.split('.')
      .at(-1)
      ?.replace(/[^a-z\d]/gi, '') || 'jpg'
  const folder = `${devicePhotoFolder(deviceId, files.documentsFolder)}/zones`
  const path = `${folder}/zone-${siteNumber}-${now()}.${extension}`
  await files.makeFolder(folder)
  await files.copy(uri, path)
  return storedPhotoPath(path)
}
