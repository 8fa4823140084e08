import type { BluetoothManager } from '../../src/platform/bluetooth'
import { type Life, outside } from './simulated-time'

/**
 * The radio as the app on one phone has it. What is under way on the air goes on whatever becomes of the phone, and wakes its
 * app even where that is hidden and no timer runs. An app that has ended hears nothing more.
 */
export const onTheAir = (radio: BluetoothManager, app: Life): BluetoothManager =>
  new Proxy(radio, {
    get(_, name) {
      const operation = Reflect.get(radio, name)
      return (...args: unknown[]) => {
        const answer = outside(() =>
          operation.apply(
            radio,
            args.map((arg) => heardBy(app, arg)),
          ),
        )
        return answer instanceof Promise ? untilTheEnd(app, answer) : answer
      }
    },
  })

/** Listeners stand alone or in an object. */
function heardBy(app: Life, argument: unknown): unknown {
  if (typeof argument === 'function') {
    return (...news: unknown[]) => (app.isOver ? undefined : app.live(() => argument(...news)))
  }
  const isListener = typeof argument === 'object' && argument !== null && 'onError' in argument
  if (!isListener) return argument
  return new Proxy(argument, {
    get: (listener, name) => heardBy(app, Reflect.get(listener, name).bind(listener)),
  })
}

const untilTheEnd = <Answer>(app: Life, answer: Promise<Answer>) =>
  new Promise<Answer>((resolve, reject) => {
    answer.then(
      (value) => app.isOver || resolve(value),
      (failure) => app.isOver || reject(failure),
    )
  })
