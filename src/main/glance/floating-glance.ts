import type { EngineGlanceController } from './engine-glance-controller.ts'

/**
 * Holds the controller of the floating glance for modules that can't import it, such as windows and quitting, because
 * the controller depends on them.
 */
export const floatingGlance: { controller?: EngineGlanceController } = {}
