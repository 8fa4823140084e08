/*
 * Asks the user whose version to keep where two people have changed the same thing.
 * `useBothChanged` turns the question into a promise: `ask` stores the matters with an `answer`
 * function and opens the sheet, and `answer` closes it and settles the promise. `BothChangedSheet`
 * shows what the hook returns, so a screen has to render it with the `question` and `isOpen` of
 * the same hook.
 */
import { useEffect, useRef, useState } from 'react'
import { Keyboard, StyleSheet, View } from 'react-native'
import { useTx } from '../i18n'
import { BottomSheet, ChoiceRow, PrimaryButton, Text } from '../ui'
import type { Choice } from './merge-edits'

/** Something that two people have changed, in words; empty where there are none for it. */
export type BothChanged = { title: string } & Record<Choice, string>

type Question = { matters: BothChanged[]; answer: (choices: Choice[] | null) => void }

/**
 * `ask` waits for the user: for one choice for each matter, or null when the sheet is closed without any. Once they have
 * left the screen there is nobody to ask, which fails.
 */
export function useBothChanged() {
  // The question stays after its answer, and only `isOpen` changes, so the sheet doesn't lose its
  // content at the moment it closes.
  const [question, setQuestion] = useState<Question | null>(null)
  const [isOpen, setIsOpen] = useState(false)
  const isLeft = useRef(false)
  // The reset matters where React runs an effect, its cleanup and the effect again: without it the
  // ref would stay true on a screen that is still there.
  useEffect(() => {
    isLeft.current = false
    return () => {
      isLeft.current = true
    }
  }, [])

  const ask = (matters: BothChanged[]) =>
    new Promise<Choice[] | null>((resolve, reject) => {
      // A ref and not state, because `ask` may be called late by work that began in an earlier
      // render.
      if (isLeft.current) return reject(new Error('changed_meanwhile'))
      Keyboard.dismiss()
      setQuestion({
        matters,
        // A promise settles once, so a close reported after the save changes nothing about the
        // choices given.
        answer(choices) {
          setIsOpen(false)
          resolve(choices)
        },
      })
      setIsOpen(true)
    })

  return { ask, question, isOpen }
}

type BothChangedSheetProps = Pick<ReturnType<typeof useBothChanged>, 'question' | 'isOpen'>

export function BothChangedSheet({ question, isOpen }: BothChangedSheetProps) {
  const t = useTx()
  return (
    <BottomSheet
      visible={isOpen}
      scrollable
      title={t('feedback.bothChanged.title')}
      subtitle={t('feedback.bothChanged.question')}
      onClose={() => question?.answer(null)}
    >
      {question && <Choices key={JSON.stringify(question.matters)} {...question} />}
    </BottomSheet>
  )
}

/**
 * Choices go by the place of their matter: with two matters and a tap on the second one's other
 * version, the answer is `mine`, `theirs`.
 */
function Choices({ matters, answer }: Question) {
  const t = useTx()
  // Set up only on mounting. The `key` given by the sheet mounts this anew for other matters, or
  // else the list could be of the wrong length for them.
  const [choices, setChoices] = useState<Choice[]>(() => matters.map(() => 'mine'))
  const labels = { mine: t('feedback.bothChanged.mine'), theirs: t('feedback.bothChanged.theirs') }

  return (
    <>
      {matters.map((matter, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
        <View key={place} role="radiogroup" aria-label={matter.title} style={styles.matter}>
          <Text kind="label" isStrong>
            {matter.title}
          </Text>
          {(['mine', 'theirs'] as const).map((choice) => (
            <ChoiceRow
              key={choice}
              title={matter[choice] || labels[choice]}
              subtitle={matter[choice] && labels[choice]}
              isChosen={choices[place] === choice}
              onPress={() => setChoices(choices.with(place, choice))}
            />
          ))}
        </View>
      ))}
      <PrimaryButton label={t('common.save')} onPress={() => answer(choices)} />
    </>
  )
}

const styles = StyleSheet.create({ matter: { gap: 8 } })
