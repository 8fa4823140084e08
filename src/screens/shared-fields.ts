// A form of a few plain fields that others may change at the same time. The cloud keeps no revisions of what they belong
// to, such as a garden's profile or a device's settings, and takes all of them at once.

import { createStore } from 'zustand'
import { createJointSave } from './joint-save'
import { type Choice, type Dispute, isSame } from './merge-edits'

/** The form, and what it was filled from. */
type EditedFields<Fields> = { base: Fields; form: Fields }

/** What nobody has touched here follows what is stored. */
export function followStored<Fields extends object>(
  { base, form }: EditedFields<Fields>,
  stored: Fields,
): EditedFields<Fields> {
  const names = Object.keys(stored) as (keyof Fields)[]
  const untouched = names.filter((name) => isSame(form[name], base[name]))
  const news = Object.fromEntries(untouched.map((name) => [name, stored[name]]))
  return { base: { ...base, ...news }, form: { ...form, ...news } }
}

/** For an area whose name isn't known here yet: what nobody has changed isn't sent. */
export const changedFields = <Fields extends object>(form: Fields, stored: Fields): Partial<Fields> =>
  Object.fromEntries(
    Object.entries(form).filter(([name, value]) => !isSame(value, stored[name as keyof Fields])),
  ) as Partial<Fields>

/** What an editor reads, and how it saves. */
export type SharedFields<Fields> = {
  /** As this phone knows it now. */
  stored: Fields
  readNewest: () => Promise<Fields>
  /** `newest` is what was read directly before. */
  send: (form: Fields, newest: Fields) => Promise<unknown>
  canSave: (form: Fields) => boolean
  /** What becomes of the form in the cloud. Without it, texts only lose the blanks around them. */
  tidy?: (form: Fields) => Fields
  /** Somebody else's changes were taken over. */
  onNews?: () => void
}

type SharedFieldsOptions<Fields> = SharedFields<Fields> & {
  choose: (disputes: Dispute<Fields>[]) => Promise<Choice[] | null>
}

/** `options` gives the newest ones. */
export function createSharedFields<Fields extends object>(options: () => SharedFieldsOptions<Fields>) {
  const { stored } = options()
  const store = createStore<EditedFields<Fields>>()(() => ({ base: stored, form: stored }))
  const now = () => followStored(store.getState(), options().stored)
  let newest: Fields | null = null

  const saveJointly = createJointSave<Fields, Fields>({
    formOf: (fields) => fields,
    keyOf: () => '',
    findStored: () => newest,
    async readNewest() {
      newest = await options().readNewest()
    },
    choose: (disputes) => options().choose(disputes),
    adopt(form, base) {
      if (base) store.setState({ base, form })
      options().onNews?.()
    },
    canSave: (form) => options().canSave(form),
    takesAnything: true,
  })

  return {
    store,
    now,
    change(changes: Partial<Fields>) {
      const { base, form } = now()
      store.setState({ base, form: { ...form, ...changes } })
    },

    /** Gives whether it was saved: the user may have closed a question. */
    async save(): Promise<boolean> {
      const { base, form } = now()
      const { tidy = trimmed, send } = options()
      const saved = await saveJointly(base, tidy(form), async (wanted, known) => {
        await send(wanted, known ?? base)
        return wanted
      })
      if (saved) store.setState({ base: saved, form: saved })
      return saved !== null
    },
  }
}

const trimmed = <Fields extends object>(form: Fields) =>
  Object.fromEntries(
    Object.entries(form).map(([name, value]) => [name, typeof value === 'string' ? value.trim() : value]),
  ) as Fields
