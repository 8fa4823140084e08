/*
 * Catches what a screen throws while it is drawn and shows a failure page with a retry in its
 * place. The guard keeps the reason in its state; retrying clears it, which mounts the screen
 * afresh.
 */
import { Component, type ReactNode } from 'react'
import { useTx } from '../i18n'
import { ScreenNotLoaded } from '../screens/lazy-screen'
import { LoadFailure } from '../screens/load-failure'
import { Screen, ScreenHeader } from '../ui'

type ScreenGuardProps = {
  children: ReactNode
  /** Null where there is no way back. */
  onBack: (() => void) | null
}

/**
 * The reason is wrapped in an object so that even a thrown `null` or `undefined` counts as a
 * failure.
 */
type ScreenGuardState = { failure: { reason: unknown } | null }

/** A screen that can't be drawn leaves the others alone. */
export class ScreenGuard extends Component<ScreenGuardProps, ScreenGuardState> {
  override state: ScreenGuardState = { failure: null }

  /**
   * React calls this when something below throws during rendering, but not for errors in event
   * handlers or promises.
   */
  static getDerivedStateFromError(reason: unknown) {
    return { failure: { reason } }
  }

  override render() {
    const { children, onBack } = this.props
    const { failure } = this.state
    if (!failure) return children
    return <ScreenFailure {...failure} onBack={onBack} onRetry={() => this.setState({ failure: null })} />
  }
}

type ScreenFailureProps = { reason: unknown; onBack: (() => void) | null; onRetry: () => void }

function ScreenFailure({ reason, onBack, onRetry }: ScreenFailureProps) {
  const t = useTx()
  // Code that couldn't be loaded gets other texts than a screen that broke while drawing.
  const isMissing = reason instanceof ScreenNotLoaded
  return (
    <>
      <ScreenHeader title="" onBack={onBack ?? undefined} />
      <Screen contentStyle={{ paddingTop: 18 }}>
        <LoadFailure
          title={t(isMissing ? 'errors.screenNotLoaded' : 'errors.screenBroken')}
          body={t(isMissing ? 'errors.screenNotLoadedBody' : 'errors.screenBrokenBody')}
          action="retry"
          onReload={onRetry}
        />
      </Screen>
    </>
  )
}
