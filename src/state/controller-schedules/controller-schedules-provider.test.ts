/*
 * Renders the controller and schedule hooks to strings, first bare, where each must throw the
 * message that names its provider, then inside the nested providers, where they must draw.
 */
import { createElement, type ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import { CorvaneProvider } from '../account'
import { ControllerProvider, useControllers } from '../controllers'
import { DeviceProvider } from '../devices'
import { ControllerScheduleProvider, useControllerSchedules } from '.'

const Controllers = () => useControllers((controllers) => controllers.power('any'))
const Schedules = () => useControllerSchedules((schedules) => String(schedules.schedules.length))

test('controllers and their schedules are read inside their providers only', async () => {
  type Renderer = { renderToString(node: ReactNode): string }
  const { renderToString } = await vi.importActual<Renderer>('react-dom/server')
  const draw = (Screen: () => ReactNode) => renderToString(createElement(Screen))
  expect(() => draw(Controllers)).toThrow('useControllers 必须在 ControllerProvider 中使用')
  expect(() => draw(Schedules)).toThrow('useControllerSchedules 必须在 ControllerScheduleProvider 中使用')

  const providers = [CorvaneProvider, DeviceProvider, ControllerProvider, ControllerScheduleProvider]
  const screens: ReactNode = createElement('p', null, createElement(Controllers), createElement(Schedules))
  // reduceRight wraps from the last entry inwards, so CorvaneProvider ends up outermost and
  // ControllerScheduleProvider innermost. The order matters: the schedules take their account and
  // controllers from providers further out.
  const app = providers.reduceRight((inner, Provider) => createElement(Provider, null, inner), screens)
  expect(renderToString(app)).toContain('unknown')
})
