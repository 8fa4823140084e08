/*
 * Plays random stories in which several people edit, save and delete the same thing on their own
 * phones while networks, roles and the backend's willingness change. `playWith` wraps the cloud's
 * `receive`, compares what is stored before and after each request, and has `judge` decide whether
 * the writer could have known what they replaced. For that, `open`, `edit` and `save` keep a
 * record by person of what was seen, asked about, tried and discarded. After the steps everything
 * is made good again, and everybody has to be able to save and to see what is stored. The first
 * untruth found is the story's result.
 */
import { isSame } from '../../src/screens/merge-edits'
import { seeded } from '../cloud/seed'
import { type Editor, type Fields, subjects } from './editors'
import { inGarden, type Name, names } from './garden'
import { type NetworkKind, networkKinds } from './network'
import { time } from './simulated-time'
import { type Random, tellStories } from './story'

type Answer = 'mine' | 'theirs' | 'later'

type Step =
  | { do: 'open'; who: Name }
  /** The numbers choose among what there is. */
  | { do: 'edit'; who: Name; field: number; value: number }
  | { do: 'save'; who: Name; answer: Answer }
  /** Without a network they change it in vain, and discard that. */
  | { do: 'give up'; who: Name }
  | { do: 'delete'; who: Name }
  /** Bert becomes a guest, or what he was. */
  | { do: 'change role'; toGuest: boolean }
  | { do: 'network'; who: Name; is: NetworkKind }
  | { do: 'refuse changes'; ms: number }
  | { do: 'look away and back'; who: Name }
  | { do: 'wait'; ms: number }

/** Somebody with the editor open. */
type Person = {
  editor: Editor | null
  /** By field, what they saw before they changed it. */
  seen: Map<string, unknown>
  /** By field, what the backend had when they were asked about it. */
  askedAbout: Map<string, unknown>
  /** What they have pressed "Save" for. Where an answer is missing, what is stored may come of it. */
  tried: Fields[]
  /** What they gave up after it had failed, and when. */
  discarded: { form: Fields; at: number }[]
  /**
   * A save goes on beside the story, so this keeps the same person from editing, opening anew or
   * saving again until it has ended.
   */
  isSaving: boolean
  /**
   * Read at the moment of the question, not of the press: a second "save" step during a slow save
   * begins nothing, but its answer counts for the first.
   */
  answer: Answer
}

/** For so long people wait before they try again. */
const patienceMs = [0, 10_000, 90_000]

/** From the cloud to a phone and back. */
const longestWayMs = 10_000

tellStories<Step>('saving', {
  nextStep(random) {
    const who = random.oneOf(names)
    // One number is cut into ranges, so the order of the tests matters: 0.75 isn't below 0.74 but
    // is below 0.76, which gives "delete". Edits get 40 % of the steps, saves 30 %, and the last 9
    // % are waits.
    const share = random.next()
    if (share < 0.4) {
      return { do: 'edit', who, field: random.between(0, 5), value: random.between(0, 5) }
    }
    if (share < 0.7) return { do: 'save', who, answer: random.oneOf(['mine', 'mine', 'theirs', 'later']) }
    if (share < 0.74) return { do: 'open', who }
    if (share < 0.76) return { do: 'delete', who }
    if (share < 0.78) return { do: 'give up', who }
    if (share < 0.8) return { do: 'refuse changes', ms: random.oneOf([3_000, 20_000]) }
    if (share < 0.82) return { do: 'change role', toGuest: random.next() < 0.5 }
    if (share < 0.87) return { do: 'network', who, is: random.oneOf(networkKinds) }
    if (share < 0.91) return { do: 'look away and back', who }
    return { do: 'wait', ms: random.oneOf([10, 300, 2_000, 40_000]) }
  },

  play(steps, random) {
    const name = random.oneOf(Object.keys(subjects) as (keyof typeof subjects)[])
    return inGarden(random, (garden) => playWith(name, steps, garden, random), {
      roles: subjects[name].roles,
    })
  },
})

/**
 * What `inGarden` hands to its callback.
 */
type Garden = Parameters<Parameters<typeof inGarden>[1]>[0]

async function playWith(
  subject: keyof typeof subjects,
  steps: readonly Step[],
  { cloud, phones }: Garden,
  random: Random,
) {
  // These come from the test's own copy of the module and only describe and read the world.
  // Whatever acts on a phone goes through `code.editors`, which was loaded together with that
  // phone's stores.
  const { values, read, prepare, isRead, refusedBy } = subjects[subject]
  const fieldNames = Object.keys(values)
  // Gives no fields when the thing is deleted. Whether it's there has to be asked of `read`
  // itself.
  const stored = () => read(cloud.world) ?? {}
  const untruths: string[] = []
  const people = {} as Record<Name, Person>
  for (const name of names) {
    people[name] = {
      editor: null,
      seen: new Map(),
      askedAbout: new Map(),
      tried: [],
      discarded: [],
      isSaving: false,
      answer: 'mine',
    }
  }
  const tell = (untruth: string) => void untruths.push(`${subject}: ${untruth}`)

  // Done before `receive` is wrapped, so that these writes aren't judged and `past` begins with
  // their outcome.
  if (prepare) {
    const { app, code } = phones.anna
    await phones.anna.use(async () => code.editors.subjects[subject].prepare?.(app))
  }
  for (const name of names) await phones[name].visit()

  /** By field: who has changed it last, and all that it ever was. */
  const writers = new Map<string, Name>()
  const past = new Map(fieldNames.map((field) => [field, [stored()[field]]]))
  /** What whoever changes it has read for that, and when. Of what changes right after, nobody can know. */
  const known = new Map<Name, { fields: Fields; at: number }>()
  const { receive } = cloud
  // The comparison relies on `receive` having made its change by the time it returns. A phone's
  // host is its person's name, which tells who wrote. Changes made directly in the world, such as
  // Bert's role, don't come through here.
  cloud.receive = (request, text) => {
    const before = stored()
    const wasThere = read(cloud.world) !== null
    if (isRead?.(request.url ?? '', text)) {
      known.set(String(request.headers.host) as Name, { fields: before, at: time.now })
    }
    const answer = receive(request, text)
    const after = stored()
    const isThere = read(cloud.world) !== null
    const writer = String(request.headers.host) as Name
    if (isThere && !wasThere) tell(`${writer} brought back what was deleted`)
    for (const field of fieldNames) {
      const isChanged = isThere && !isSame(before[field], after[field])
      if (isChanged) judge(writer, field, before[field], after[field])
    }
    return answer
  }

  function judge(writer: Name, field: string, before: unknown, after: unknown) {
    const { seen, askedAbout, tried } = people[writer]
    // Has to be worked out before `writers` is updated below, or each change would pass for the
    // writer's own. A value from a failed save counts as own too, since it may have been stored
    // without an answer.
    const isOwn =
      writers.get(field) === writer || tried.some((form) => field in form && isSame(form[field], before))
    const { discarded, editor } = people[writer]
    // A request may still be on its way when its form is discarded, so only what arrives more than
    // 10 s later is held against the writer, and only if their open editor doesn't hold that value
    // again.
    const isUnwanted = discarded.some(
      ({ form, at }) => isSame(form[field], after) && time.now - at > longestWayMs,
    )
    if (isUnwanted && !isSame(editor?.form()[field], after)) {
      tell(`${writer} stored ${field} ${show(after)}, which they had discarded`)
    }
    writers.set(field, writer)
    past.get(field)?.push(after)
    const reading = known.get(writer)
    const hasJustRead = reading !== undefined && time.now - reading.at < longestWayMs
    // Anna reads "A" at 5,000 ms, Bert stores "B" at 5,200 ms, and Anna's change arrives at 5,400
    // ms. Her reading is 400 ms old and differs from "B", so she couldn't have known, and nothing
    // is told.
    const isUnknowable = hasJustRead && !isSame(reading.fields[field], before)
    if (isOwn || isUnknowable) return
    const change = `${field} from ${show(before)} to ${show(after)}`
    // Replacing a value takes having touched the field and having either seen that value or been
    // asked about it. Somebody who saw "A" and was asked about "B" may replace "B", but not a "C"
    // that came later.
    if (!seen.has(field)) tell(`${writer} changed ${change} without having touched it`)
    else if (
      !isSame(seen.get(field), before) &&
      !(askedAbout.has(field) && isSame(askedAbout.get(field), before))
    ) {
      tell(`${writer} changed ${change}, but saw ${show(seen.get(field))} and wasn't asked`)
    }
  }

  async function open(name: Name) {
    const person = people[name]
    const { app, code } = phones[name]
    // Has to begin before `editor` is set to null, because it reads it from there. `tried` isn't
    // emptied, so a late outcome of a failed save still counts as the writer's own.
    if (person.tried.length > 0) phones[name].begin(() => person.editor?.giveUp?.())
    person.editor = null
    person.discarded.push(...person.tried.map((form) => ({ form, at: time.now })))
    const ask = async (fields: string[]) => {
      // Remembers the backend's value at the moment of the question, which is what `judge` lets
      // this person replace.
      for (const field of fields) person.askedAbout.set(field, stored()[field])
      const { answer } = person
      return answer === 'later' ? null : fields.map(() => answer)
    }
    person.editor = await phones[name].use(() => code.editors.subjects[subject].open(app, ask))
    person.seen.clear()
    person.askedAbout.clear()
  }

  async function edit(name: Name, field: string, value: unknown) {
    const person = people[name]
    if (person.isSaving) return
    if (!person.editor) await open(name)
    const { editor, seen } = person
    if (!editor) return
    const before = editor.form()[field]
    phones[name].begin(() => editor.change(field, value))
    await time.settle()
    // Keeps the value from before the first effective change: after "A", "anna 1" and "anna 2" it
    // is still "A". An edit that leaves the field as it was doesn't count as touching it.
    if (!seen.has(field) && !isSame(editor.form()[field], before)) seen.set(field, before)
  }

  // Gives null when it's saved or there is nothing to do, otherwise the failure as text.
  async function save(name: Name): Promise<string | null> {
    const person = people[name]
    const { editor, seen, askedAbout } = person
    if (!editor || person.isSaving) return null
    person.isSaving = true
    // A copy, since the form may change while the save is under way.
    const wanted = { ...editor.form() }
    const { tried } = person
    try {
      if (!(await editor.save())) return 'not saved'
      for (const field of seen.keys()) {
        // It's enough that the value was stored at some time, as somebody else may have replaced
        // it since. Fields they were asked about are left out, because the answer may have been
        // "theirs".
        const wasThere = past.get(field)?.some((value) => isSame(value, wanted[field]))
        if (!wasThere && !askedAbout.has(field)) {
          tell(`${name} was told that ${field} ${show(wanted[field])} is saved`)
        }
      }
      seen.clear()
      askedAbout.clear()
      tried.length = 0
      if (!editor.staysOpen) person.editor = null
      return null
    } catch (failure) {
      // The backend may have stored this although the save failed, so the touched fields are kept
      // for `judge`.
      tried.push(Object.fromEntries([...seen.keys()].map((field) => [field, wanted[field]])))
      const message = failure instanceof Error ? failure.message : String(failure)
      if (message === 'deleted_meanwhile') {
        if (read(cloud.world)) tell(`${name} was told that it's deleted, and it is there`)
        // Nobody in these stories wants it back.
        person.editor = null
      }
      return message
    } finally {
      person.isSaving = false
    }
  }

  const { accountId: bertsId } = phones.bert.app.account.getState()
  const bert = cloud.world.yards[0]?.members.find(({ accountId }) => accountId === bertsId)
  const ownRole = bert?.role ?? 'user'
  function changeRole(toGuest: boolean) {
    if (bert) bert.role = toGuest ? 'guest' : ownRole
  }

  async function giveUp(name: Name) {
    const phone = phones[name]
    const { networkKind } = phone
    // Needs a field called "name" to write the text into that must not turn up later.
    if (people[name].isSaving || !('name' in values)) return
    phone.setNetwork('none')
    await edit(name, 'name', `${name}, in vain`)
    await phone.use(() => save(name))
    phone.setNetwork(networkKind)
    await open(name)
  }

  async function removeForGood(name: Name): Promise<string | null> {
    const { app, code } = phones[name]
    const { prepareDeletion } = code.editors.subjects[subject]
    if (!prepareDeletion) return null
    let failure: unknown = null
    // Prepares the deletion anew for each of up to three presses. A failure counts only if the
    // thing is still there in the end.
    for (let press = 1; press <= 3 && read(cloud.world); press++) {
      await phones[name]
        .use(async () => (await prepareDeletion(app))())
        .catch((reason) => {
          failure = reason
        })
      await time.pass(random.oneOf(patienceMs))
    }
    return read(cloud.world) ? `${subject}: ${name} can't delete it: ${failure}` : null
  }

  for (const name of names) await open(name)
  let texts = 0
  for (const step of steps) {
    if (step.do === 'wait') await time.pass(step.ms)
    else if (step.do === 'network') phones[step.who].setNetwork(step.is)
    else if (step.do === 'give up') await giveUp(step.who)
    else if (step.do === 'look away and back') await phones[step.who].visit()
    else if (step.do === 'refuse changes') {
      if (!refusedBy) continue
      cloud.switches.faults.set(refusedBy, 'refused')
      setTimeout(() => cloud.switches.faults.delete(refusedBy), step.ms)
    } else if (step.do === 'delete') {
      const { app, code } = phones[step.who]
      phones[step.who].begin(async () => (await code.editors.subjects[subject].prepareDeletion?.(app))?.())
    } else if (step.do === 'change role') {
      changeRole(step.toGuest)
    } else if (step.do === 'open') {
      if (!people[step.who].isSaving) await open(step.who)
    } else if (step.do === 'save') {
      // Set even while an earlier save is under way. The save isn't awaited, so the next steps can
      // fall into the middle of it.
      people[step.who].answer = step.answer
      phones[step.who].begin(() => save(step.who))
      await time.pass(50)
    } else {
      // The numbers wrap around: with three fields, 4 means the second. The counter makes each new
      // text unique, so equal texts aren't chance. For value 0, a `past` of "A", "B" gives "A"
      // again.
      const field = fieldNames[step.field % fieldNames.length] ?? ''
      const choices = values[field] ?? 'text'
      const newText = `${step.who} ${++texts}`
      // Now and then somebody wants back what was there before.
      const text = step.value > 0 ? newText : (past.get(field)?.at(-2) ?? newText)
      await edit(step.who, field, choices === 'text' ? text : choices[step.value % choices.length])
    }
  }

  for (const name of names) phones[name].setNetwork('good')
  changeRole(false)
  // Longer than the longest refusal of 20 s, so that nothing from the story stands in the way of
  // the last saves.
  await time.pass(60_000)
  for (const name of names) {
    await phones[name].visit()
    // As the home tab and a controller's page do.
    const { account, controllers } = phones[name].app
    await phones[name].use(() => account.getState().refresh())
    await phones[name].use(() => controllers.getState().refreshDetail(seeded.controllerId))
  }
  for (const name of names) {
    const person = people[name]
    // With "later" a conflict would stay open, and the loop below would never get its changes
    // stored. The fourth failure in a row ends the story.
    person.answer = 'mine'
    for (let press = 1; person.editor && person.seen.size > 0; press++) {
      const failure = await phones[name].use(() => save(name))
      if (failure && press === 4) return `${subject}: ${name} can't save: ${failure}`
      if (failure) await time.pass(random.oneOf(patienceMs))
    }
  }
  // The story's own deletions may have failed unnoticed, so one person now has to succeed.
  if (steps.some((step) => step.do === 'delete')) {
    const untruth = await removeForGood(random.oneOf(names))
    if (untruth) return untruth
  }
  // What others have changed may take another look, what one has saved oneself doesn't.
  for (const name of names) {
    // Checked before the next visit, with the editors still open: each person has to see their own
    // last change without reading anew.
    const shown = read(cloud.world) && people[name].editor?.form()
    const wrong =
      shown &&
      fieldNames.find((field) => writers.get(field) === name && !isSame(shown[field], stored()[field]))
    if (wrong) tell(`${name} still sees ${wrong} as ${show(shown[wrong])}, it is ${show(stored()[wrong])}`)
  }
  for (const name of names) await phones[name].visit()
  for (const name of names) {
    await open(name)
    const shown = people[name].editor?.form()
    const isThere = read(cloud.world) !== null
    // An editor opens exactly when the thing is there, so one without the other is an untruth.
    if (isThere !== Boolean(shown))
      tell(`${name} ${isThere ? "doesn't see it" : 'still sees what was deleted'}`)
    if (!shown || !isThere) continue
    const wrong = fieldNames.find((field) => !isSame(shown[field], stored()[field]))
    if (wrong) tell(`${name} sees ${wrong} as ${show(shown[wrong])}, it is ${show(stored()[wrong])}`)
  }
  return untruths[0] ?? null
}

/**
 * `JSON.stringify` gives undefined for undefined, as for a field that isn't stored.
 */
const show = (value: unknown) => JSON.stringify(value) ?? 'nothing'
