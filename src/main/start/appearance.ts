import { app, nativeTheme } from 'electron'
import { ASSISTANT_DISPLAY_NAME } from '../../shared/product.ts'
import { readSettings, themeSourceFor } from '../settings/settings-store.ts'

/** Light or dark as the person chose, before any page could show the other. */
export function applyStoredTheme(): void {
  nativeTheme.themeSource = themeSourceFor(readSettings())
}

/** On macOS Vesk can live in the menu bar alone. */
export function hideDockIconIfUnwanted(): void {
  const { showDockIcon, showMenuBarIcon } = readSettings()
  if (!showDockIcon && showMenuBarIcon) app.dock?.hide()
}

export function nameAboutPanel(): void {
  if (process.platform === 'darwin')
    app.setAboutPanelOptions({ applicationName: ASSISTANT_DISPLAY_NAME, applicationVersion: app.getVersion() })
}
