import { LightDiyEditor as LayerEditor } from '../device-control'
import type { DiyLayerProgram } from '../light-protocol'

/** The app's editor, which names copies without a language of its own. */
export class LightDiyEditor extends LayerEditor {
  constructor(
    program: DiyLayerProgram,
    selectedLayerIndex = 0,
    copyName = (name: string) => `${name} (copy)`,
  ) {
    super(program, selectedLayerIndex, copyName)
  }
}
