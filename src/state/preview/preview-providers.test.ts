/*
 * Renders one component to text inside six nested providers and checks that its three hooks all
 * find their stores there.
 */
import { type ComponentType, createElement, type ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import { CorvaneProvider } from '../account'
import { ControllerProvider } from '../controllers'
import { DeviceProvider } from '../devices'
import { UnifiedGroupsProvider, useUnifiedGroups } from '../unified-groups/unified-groups-provider'
import { MockLightStripProvider, MultiChannelLightProvider, useMockLightStrip, useMultiChannelLight } from '.'

const Screen = () =>
  [
    useMockLightStrip(({ runtime }) => runtime.segmentCount),
    useMultiChannelLight(({ mode }) => mode),
    useUnifiedGroups(({ groups }) => groups.length),
  ].join()

test('what isn’t offered yet works inside the providers of what is', async () => {
  type Renderer = { renderToString(node: ReactNode): string }
  const { renderToString } = await vi.importActual<Renderer>('react-dom/server')
  const providers: ComponentType<{ children?: ReactNode }>[] = [
    CorvaneProvider,
    DeviceProvider,
    MockLightStripProvider,
    MultiChannelLightProvider,
    ControllerProvider,
    UnifiedGroupsProvider,
  ]
  const screen: ReactNode = createElement(Screen)
  // Wraps from the last provider to the first, so the list reads from the outside in:
  // `CorvaneProvider` ends up outermost and `UnifiedGroupsProvider` directly around the screen.
  const app = providers.reduceRight((inner, Provider) => createElement(Provider, null, inner), screen)
  // Ten segments from a new strip's runtime, the controller's mode, and no groups.
  expect(renderToString(app)).toBe('10,mock,0')
})
