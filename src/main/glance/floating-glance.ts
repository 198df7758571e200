import type { EngineGlanceController } from './engine-glance-controller.ts'

/**
 * Holds the controller for modules such as windows and quitting. They can't import the controller, because it depends
 * on them.
 */
export const floatingGlance: { controller?: EngineGlanceController } = {}
