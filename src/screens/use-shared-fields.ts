import { useLayoutEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { type BothChanged, useBothChanged } from './both-changed-sheet'
import type { Dispute } from './merge-edits'
import { createSharedFields, followStored, type SharedFields } from './shared-fields'

/** What a field is called, and what its value says where it doesn't speak for itself. */
type FieldWords<Fields> = { [Name in keyof Fields]: [title: string, say?: (value: Fields[Name]) => string] }

type Options<Fields> = SharedFields<Fields> & { words: FieldWords<Fields> }

/** A form of a few plain fields that others may change at the same time. */
export function useSharedFields<Fields extends Record<string, string | boolean | null>>(
  options: Options<Fields>,
) {
  const { stored, canSave } = options
  const bothChanged = useBothChanged()
  const latest = useRef(options)
  useLayoutEffect(() => {
    latest.current = options
  })
  const [fields] = useState(() =>
    createSharedFields<Fields>(() => {
      const { words, ...others } = latest.current
      const choose = (disputes: Dispute<Fields>[]) =>
        bothChanged.ask(disputes.map((dispute) => describe(dispute, words)))
      return { ...others, choose }
    }),
  )
  const { form } = followStored(useStore(fields.store), stored)

  return {
    form,
    bothChanged,
    /** From what is stored. */
    isChanged: Object.keys(stored).some((name) => form[name] !== stored[name]),
    canSave: canSave(form),
    change: fields.change,
    save: fields.save,
  }
}

function describe<Fields extends object>(
  { field, mine, theirs }: Dispute<Fields>,
  words: FieldWords<Fields>,
): BothChanged {
  const [title, say = String] = words[field]
  return { title, mine: say(mine as never), theirs: say(theirs as never) }
}
