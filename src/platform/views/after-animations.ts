/** Runs the task once what moves on the screen has come to rest. `cancel` keeps a task that hasn't begun from running. */
type RunAfterAnimations = (task: () => void) => { cancel(): void }

// A screen takes about this long to slide in. React Native no longer tells when the last animation has ended.
const transitionMs = 400

export const runAfterAnimations: RunAfterAnimations = (task) => {
  const timer = setTimeout(task, transitionMs)
  return { cancel: () => clearTimeout(timer) }
}
