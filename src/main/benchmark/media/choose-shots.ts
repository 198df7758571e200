export interface ChosenShot {
  file: string
  name: string
  caption: string
}

interface ShotFile {
  file: string
  /** When the screenshot was taken, by the scorer's clock. */
  epoch: number
  scenario: string
  isLegacy: boolean
}

const SCENARIO_SHOT_NAME =
  /^(\d+)-(loaded|synced|error|empty|mobile|boot|flow|viz|sb7[12]-(?:field|inspect-[a-z]+|live-update|final-inspector)|sb8-(?:initial|front|top|iso|kinematics|lift|rotation|final))\.png$/

function parseShotName(file: string): ShotFile[] {
  const [, epoch, scenario] = SCENARIO_SHOT_NAME.exec(file) ?? []
  if (scenario) return [{ file, epoch: Number(epoch), scenario, isLegacy: false }]
  const [, view] = /^(sb8-(?:front|top|iso))\.png$/.exec(file) ?? []
  if (view) return [{ file, epoch: 0, scenario: view, isLegacy: true }]
  const [, gate] = /^sb8-gate-(\d+)\.png$/.exec(file) ?? []
  return gate ? [{ file, epoch: Number(gate), scenario: 'sb8-gate', isLegacy: true }] : []
}

const inspectionCaption = (currency: string) => `${currency.toUpperCase()} payment inspection`

const paymentCaptions = (version: string): Record<string, string> => ({
  [`${version}-field`]: 'Payment towers overview',
  ...Object.fromEntries(
    ['usd', 'jpy', 'kwd', 'eur'].map((code) => [`${version}-inspect-${code}`, inspectionCaption(code)]),
  ),
  [`${version}-live-update`]: 'Committed payment update',
  [`${version}-final-inspector`]: 'Final payment inspector',
})

const GENERAL_CAPTIONS = {
  synced: 'After sync',
  error: 'Error state',
  empty: 'Empty state',
  mobile: 'Mobile · 375px',
  boot: 'Initial app view',
  flow: 'Payment workflow',
  viz: '3D visualization',
  ...paymentCaptions('sb71'),
  ...paymentCaptions('sb72'),
}

const CRANE_CAPTIONS = {
  'sb8-initial': 'Initial app view',
  'sb8-front': 'Front camera',
  'sb8-top': 'Top camera',
  'sb8-iso': 'Isometric camera',
  'sb8-kinematics': 'Crane movement',
  'sb8-lift': 'Cargo lifted',
  'sb8-rotation': 'Cargo rotated',
  'sb8-final': 'Final app view',
  'sb8-gate': 'Scene canvas · gate capture',
}

/** Chooses the first and last view of the application, and the latest screenshot of each scenario. */
export function chooseShots(files: readonly string[]): ChosenShot[] {
  const taken = files.flatMap(parseShotName).sort((a, b) => a.epoch - b.epoch)
  const latest = new Map(taken.map((shot) => [shot.scenario, shot]))
  const loaded = taken.filter(({ scenario }) => scenario === 'loaded')
  const [first, last] = [loaded[0], loaded.at(-1)]

  const others = [...latest.keys()].flatMap((scenario) => {
    const [, currency] = /^sb7[12]-inspect-([a-z]+)$/.exec(scenario) ?? []
    return currency && !(scenario in GENERAL_CAPTIONS) ? [[scenario, inspectionCaption(currency)] as const] : []
  })
  const known = [...Object.entries(GENERAL_CAPTIONS), ...others.sort(), ...Object.entries(CRANE_CAPTIONS)]
  return [
    ...(first && first !== last ? [{ file: first.file, name: 'loaded-before', caption: 'First captured render' }] : []),
    ...(last ? [{ file: last.file, name: 'loaded', caption: 'Latest captured render' }] : []),
    ...known.flatMap(([name, caption]) => {
      const shot = latest.get(name)
      return shot ? [{ file: shot.file, name, caption: `${caption}${shot.isLegacy ? ' · legacy capture' : ''}` }] : []
    }),
  ]
}

/** The screenshots of a Vivod build. Each is the first matching file that no earlier rule has taken. */
const VIVOD_SHOTS: [name: string, caption: string, file: RegExp][] = [
  ['forge-widget-light', 'Dashboard widget · light', /^widget-view-\d+-light-\d+x\d+\.png$/],
  ['forge-widget-dark', 'Dashboard widget · dark', /^widget-view-\d+-dark-\d+x\d+\.png$/],
  ['forge-sprint-light', 'Sprint action · light', /^sprint-action-\d+-light-\d+x\d+\.png$/],
  ['forge-sprint-dark', 'Sprint action · dark', /^sprint-action-\d+-dark-\d+x\d+\.png$/],
  [
    'forge-admin-light',
    "Admin panel (UI Kit) · light: drawn by the benchmark from the app's component tree, not by Jira.",
    /^admin-panel-light\.png$/,
  ],
  [
    'forge-admin-dark',
    "Admin panel (UI Kit) · dark: drawn by the benchmark from the app's component tree, not by Jira.",
    /^admin-panel-dark\.png$/,
  ],
  [
    'forge-admin-saved',
    "Admin panel (UI Kit) · after saving: drawn by the benchmark from the app's component tree, not by Jira.",
    /^admin-panel-saved-light\.png$/,
  ],
  ['forge-edit', 'Widget edit view', /^widget-edit-\d+-light\.png$/],
  ['forge-widget-narrow', 'Dashboard widget · 380 px', /^widget-view-\d+-light-380x\d+\.png$/],
  ['forge-noconfig', 'Widget before configuration', /^widget-view-noconfig\.png$/],
  ['forge-not-started', 'Sprint not started', /^not-started-\d+\.png$/],
  ['forge-contact-sheet', 'Every captured surface', /^contact-sheet\.png$/],
]

export const vivodShotNames = VIVOD_SHOTS.map(([name]) => name)

export function chooseVivodShots(files: readonly string[]): ChosenShot[] {
  const left = files.toSorted()
  return VIVOD_SHOTS.flatMap(([name, caption, pattern]) => {
    const at = left.findIndex((file) => pattern.test(file))
    return at === -1 ? [] : [{ file: left.splice(at, 1)[0]!, name, caption }]
  })
}
