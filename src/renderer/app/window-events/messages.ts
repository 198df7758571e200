import { defineMessages } from '../../../i18n/define-messages.ts'

export const shortcutRefusedMessages = defineMessages({
  titleSessionRun: {
    id: 'shortcutRefused.titleSessionRun',
    defaultMessage: 'Shortcut ignored while a session run is live',
  },
  closeSessionRun: {
    id: 'shortcutRefused.closeSessionRun',
    defaultMessage: 'Closing this window would drop the live session run. Use File > Close if you really mean it.',
  },
  title: { id: 'shortcutRefused.title', defaultMessage: 'Shortcut ignored while a benchmark is running' },
  spawn: {
    id: 'shortcutRefused.spawn',
    defaultMessage:
      'Cmd+N would open a second window and a second backend on the live run. Use File > New Window if you really mean it.',
  },
  close: {
    id: 'shortcutRefused.close',
    defaultMessage: 'Closing this window would drop the live benchmark view. Use File > Close if you really mean it.',
  },
  reload: {
    id: 'shortcutRefused.reload',
    defaultMessage: 'Reloading would discard the live log and swarm panel state.',
  },
  quit: {
    id: 'shortcutRefused.quit',
    defaultMessage: 'Quitting would orphan the run and lose its score. Use Vesk > Quit if you really mean it.',
  },
  navigate: {
    id: 'shortcutRefused.navigate',
    defaultMessage: 'Leaving the Benchmark view is one-way while a run is live; use the menu if you really mean it.',
  },
})

export const linkRefusedMessages = defineMessages({
  title: { id: 'linkRefused.title', defaultMessage: 'Could not open this link' },
  malformed: {
    id: 'linkRefused.malformed',
    defaultMessage: 'The link isn’t valid. Make sure you copied all of it.',
  },
  oversized: {
    id: 'linkRefused.oversized',
    defaultMessage:
      'The link is too long. If it contains a recipe, ask for the recipe as a file and import that instead.',
  },
  placeholder: {
    id: 'linkRefused.placeholder',
    defaultMessage: 'This copy of Vesk has no website yet. You can set its addresses in src/shared/addresses.ts.',
  },
})
