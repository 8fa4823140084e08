import type { en } from './en'

/** The shape that every language's catalog has. */
export type Catalog = typeof en

/** The dotted path of a text, such as "errors.labels.requestId". */
export type MessageKey = PluralBase<TextPath<Catalog>>

type TextPath<Table> = {
  [Name in keyof Table & (string | number)]: Table[Name] extends string
    ? `${Name}`
    : `${Name}.${TextPath<Table[Name]>}`
}[keyof Table & (string | number)]

// A text with plural forms is looked up by its bare name and a count.
type PluralBase<Path extends string> = Path extends `${string}_one`
  ? never
  : Path extends `${infer Base}_other`
    ? Base
    : Path
