import type { EngineGlanceController } from './engine-glance-controller.ts'

/** For those whom the controller itself needs, and who cannot import it for that: windows, and the quit. */
export const floatingGlance: { controller?: EngineGlanceController } = {}
