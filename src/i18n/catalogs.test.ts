/*
 * Flattens the three language catalogs into maps from dotted key to text and holds Spanish and
 * Chinese against English. The maps are built once, on loading, and the tests only read them.
 * Where a language departs from English on purpose, the test names the keys, so a new exception
 * needs an entry in its list.
 */
import { expect, test } from 'vitest'
import { en } from './en'
import { es } from './es'
import { zh } from './zh'

type Table = { [name: string]: string | Table }

const english = textsOf(en)
const spanish = textsOf(es)
const chinese = textsOf(zh)

// `mismatches` walks the English keys alone, so a key that only a translation has shows up in the
// comparison of key lists.
test.each([
  { language: 'Spanish', texts: spanish },
  { language: 'Chinese', texts: chinese },
])('$language has the keys and placeholders of English', ({ texts }) => {
  expect([...texts.keys()].sort()).toEqual([...english.keys()].sort())
  // Where others number the months, Spanish names them.
  const namedMonths = ['tidro.settings.monthN']
  // Compares by identity: `texts` is the very map that `textsOf` made for Spanish.
  expect(mismatches(texts, placeholders)).toEqual(texts === spanish ? namedMonths : [])
})

// A text such as " and " is joined to its neighbours as it stands, so a lost blank would run two
// words together.
test('pieces of a sentence keep the blanks that join them', () => {
  expect(mismatches(spanish, outerBlanks)).toEqual([])
  // No blank stands beside a Chinese list separator or 《》.
  const closeJoins = ['auth.agreement', 'auth.and', 'schedule.listJoin', 'tidro.listSep']
  expect(mismatches(chinese, outerBlanks)).toEqual(closeJoins)
})

test.each([
  { language: 'English', texts: english },
  { language: 'Spanish', texts: spanish },
  { language: 'Chinese', texts: chinese },
])('every $language text is written', ({ texts }) => {
  const empty = [...texts].filter(([, text]) => text === '').map(([key]) => key)
  const dateSuffixes = ['common.yearSuffix', 'common.monthSuffix', 'common.daySuffix']
  // English and Spanish leave these three empty on purpose, while Chinese must fill them. The
  // order counts too: it is that of the catalog.
  expect(empty).toEqual(texts === chinese ? [] : dateSuffixes)
  expect([...texts].filter(([, text]) => text.includes('⟦')).map(([key]) => key)).toEqual([])
})

// "a las 21:00", but "a la 01:00".
test('no Spanish article stands before a time', () => {
  expect([...spanish].filter(([, text]) => /\blas \{\{/.test(text)).map(([key]) => key)).toEqual([])
})

test('generated member names can be recognised again', () => {
  // One word, one blank and the number, with nothing after it: "Name {{n}}" passes, "My name
  // {{n}}" doesn't.
  for (const texts of [english, spanish, chinese]) expect(texts.get('mock.userN')).toMatch(/^\S+ \{\{n\}\}$/)
})

/**
 * Each level adds its name and a dot to `path`, so `{ a: { b: 'x' } }` becomes "a.b" → "x".
 */
function textsOf(table: Table, path = ''): Map<string, string> {
  return new Map(
    Object.entries(table).flatMap(([name, entry]) =>
      typeof entry === 'string' ? [[path + name, entry]] : [...textsOf(entry, `${path}${name}.`)],
    ),
  )
}

/**
 * Gives the English keys, in the order of the English catalog, whose trait differs. A missing
 * translation counts as an empty text.
 */
function mismatches(texts: Map<string, string>, trait: (text: string) => string) {
  return [...english].filter(([key, text]) => trait(texts.get(key) ?? '') !== trait(text)).map(([key]) => key)
}

/**
 * Order and repeats don't matter: "{{b}} {{a}} {{b}}" gives "{{a}},{{b}}". Without a placeholder
 * `match` gives null, which makes an empty set and so an empty string.
 */
const placeholders = (text: string) => [...new Set(text.match(/\{\{\w+\}\}/g))].sort().join()

/**
 * Puts "|" in place of all between the outer blanks: " and " becomes " | ", and "and" becomes "|".
 */
const outerBlanks = (text: string) => text.replace(text.trim(), '|')
