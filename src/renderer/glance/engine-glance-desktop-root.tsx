/** Not built yet: the floating glance shows an empty window. */
export const EngineGlanceDesktopRoot = () => null
