import { defineMessages } from '../../../i18n/define-messages.ts'

export const skillsViewMessages = defineMessages({
  errorLoadingSkills: { id: 'skillsView.errorLoadingSkills', defaultMessage: 'Error Loading Skills' },
  tryAgain: { id: 'skillsView.tryAgain', defaultMessage: 'Try Again' },
  noSkillsDescription: {
    id: 'skillsView.noSkillsDescription',
    defaultMessage:
      'Skills are loaded from SKILL.md files in ~/.config/agents/skills/, .marlo/skills/, or other supported directories.',
  },
  noMatchingSkills: { id: 'skillsView.noMatchingSkills', defaultMessage: 'No matching skills found' },
  adjustSearchTerms: { id: 'skillsView.adjustSearchTerms', defaultMessage: 'Try adjusting your search terms' },
  noSkillsInstalled: { id: 'skillsView.noSkillsInstalled', defaultMessage: 'No skills installed' },
  skillsTitle: { id: 'skillsView.skillsTitle', defaultMessage: 'Skills' },
  subtitle: {
    id: 'skillsView.subtitle',
    defaultMessage:
      'Installed skills that extend what Vesk can do — yours, this project’s, and the lessons Vesk wrote.',
  },
  searchSkillsPlaceholder: { id: 'skillsView.searchSkillsPlaceholder', defaultMessage: 'Search skills...' },
  searchSkillsLabel: { id: 'skillsView.searchSkillsLabel', defaultMessage: 'Search skills by name or description' },
})
