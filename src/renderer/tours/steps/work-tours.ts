import { featureTiles } from './feature-tiles.ts'
import type { TourSteps } from './tour-step.ts'

const NEW_AGENT_FORM = 'testid:new-agent-dialog'

const newInFolderTitle = { id: 'veskTour.projects.newTitle', defaultMessage: 'Start a chat in a folder' }
const benchmarkSetupTitle = { id: 'veskTour.benchmark.setupTitle', defaultMessage: 'Choose who builds' }

export const workTours: TourSteps = {
  vevev: [
    {
      id: 'intro',
      anchors: ['vevev-work', 'testid:vevev-work-section'],
      features: [featureTiles.agentSessions],
      title: { id: 'veskTour.vevev.title', defaultMessage: 'Agents that run on a schedule' },
      text: {
        id: 'veskTour.vevev.text',
        defaultMessage:
          'Each agent has a folder with a vevev.yaml that says what it does. It wakes on a schedule and does its job. Each time it wakes is called a tick, and you’ll find all its ticks here.',
      },
    },
    {
      id: 'desk',
      anchors: ['testid:desk-actions', 'testid:qv-empty-state'],
      title: { id: 'veskTour.vevev.deskTryTitle', defaultMessage: 'Try the agent once' },
      text: {
        id: 'veskTour.vevev.deskTryText',
        defaultMessage:
          'When an agent is stopped, it has two buttons here. “Run once” wakes it a single time, and “Start schedule” lets it run on its own. If the first tick goes well, you’ll see its report under “Result” and a new row in the sidebar. Anything the agent asks you is under “Needs you”.',
      },
      wordsBy: {
        'testid:qv-empty-state': {
          title: { id: 'veskTour.vevev.deskTitle', defaultMessage: 'Your agent’s desk' },
          text: {
            id: 'veskTour.vevev.deskEmptyText',
            defaultMessage:
              'You don’t have any agents yet. Once you do, the agent’s desk appears here. That’s where you start it and see what it found.',
          },
        },
      },
    },
    {
      id: 'add',
      anchors: ['agentwork-add'],
      title: { id: 'veskTour.vevev.addTitle', defaultMessage: 'Add an existing agent' },
      text: {
        id: 'veskTour.vevev.addText',
        defaultMessage: 'If a folder already has a vevev.yaml, click “Add existing” and choose that folder.',
      },
    },
    {
      id: 'new',
      anchors: ['agentwork-new'],
      title: { id: 'veskTour.vevev.firstTitle', defaultMessage: 'Create a new agent' },
      text: {
        id: 'veskTour.vevev.firstText',
        defaultMessage:
          '“New agent” opens a form where you enter a folder, a name, a charter that describes the job, and a schedule.',
      },
    },
  ],
  'new-agent': [
    {
      id: 'open',
      anchors: ['agentwork-new'],
      waitFor: NEW_AGENT_FORM,
      title: { id: 'veskTour.newVevev.openTitle', defaultMessage: 'Open the form' },
      text: {
        id: 'veskTour.newVevev.openText',
        defaultMessage: 'Click “New agent”. I’ll continue once the form is open.',
      },
    },
    {
      id: 'purpose',
      anchors: ['new-agent-workspace'],
      backWhenGone: NEW_AGENT_FORM,
      title: { id: 'veskTour.newVevev.purposeTitle', defaultMessage: 'Give it a folder' },
      text: {
        id: 'veskTour.newVevev.purposeText',
        defaultMessage:
          'The agent works in this folder and keeps its records here. Type a path, or click “Pick” to choose a folder. “Name” is filled in for you. “Title” is what you’ll see in the sidebar.',
      },
    },
    {
      id: 'charter',
      anchors: ['testid:new-agent-charter'],
      backWhenGone: NEW_AGENT_FORM,
      title: { id: 'veskTour.newVevev.charterTitle', defaultMessage: 'Write its charter' },
      text: {
        id: 'veskTour.newVevev.charterText',
        defaultMessage:
          'Describe the agent’s job, its limits and what it has to ask you first. Every agent needs a charter. I’ll save it in the folder as CHARTER.md.',
      },
    },
    {
      id: 'schedule',
      anchors: ['testid:new-agent-schedule'],
      backWhenGone: NEW_AGENT_FORM,
      title: { id: 'veskTour.newVevev.scheduleTitle', defaultMessage: 'Decide when it wakes' },
      text: {
        id: 'veskTour.newVevev.scheduleText',
        defaultMessage:
          'Choose how often the agent wakes, from every 15 minutes to daily, or enter your own interval, such as 90m. Then set its time zone, hours and days. With “always open”, it can wake at any time.',
      },
    },
    {
      id: 'tools',
      anchors: ['testid:new-agent-tools'],
      headPx: 210,
      backWhenGone: NEW_AGENT_FORM,
      title: { id: 'veskTour.newVevev.toolsTitle', defaultMessage: 'Choose its tools' },
      text: {
        id: 'veskTour.newVevev.toolsText',
        defaultMessage:
          'Select the MCPs this agent needs. Set them up and test them on the MCPs page first. You can leave “Advanced workflow”, further down, as it is.',
      },
    },
    {
      id: 'preview',
      anchors: ['testid:new-agent-preview'],
      backWhenGone: NEW_AGENT_FORM,
      title: { id: 'veskTour.newVevev.previewTitle', defaultMessage: 'Check it first' },
      text: {
        id: 'veskTour.newVevev.previewText',
        defaultMessage: '“Preview configuration” shows you the vevev.yaml before anything is saved.',
      },
    },
    {
      id: 'create',
      anchors: ['testid:new-agent-create'],
      backWhenGone: NEW_AGENT_FORM,
      title: { id: 'veskTour.newVevev.createTitle', defaultMessage: 'Create the agent' },
      text: {
        id: 'veskTour.newVevev.createText',
        defaultMessage:
          'Click “Create agent”. If something is missing, a red note tells you what. Otherwise the agent’s desk opens, where you can try “Run once”.',
      },
    },
  ],
  projects: [
    {
      id: 'intro',
      anchors: ['projects'],
      title: { id: 'veskTour.projectsTitle', defaultMessage: 'Every chat has a folder' },
      text: {
        id: 'veskTour.projectsText',
        defaultMessage:
          'Each chat starts in a project folder, and that’s where I work. I can reach your other files too. You can choose when I ask you first in Settings › Chat.',
      },
    },
    {
      id: 'add',
      anchors: ['projects-add'],
      title: { id: 'veskTour.projects.addTitle', defaultMessage: 'Add a project folder' },
      text: {
        id: 'veskTour.projects.addText',
        defaultMessage:
          'Click + and choose a folder. It can be an existing repository or an empty folder. It appears here right away.',
      },
    },
    {
      id: 'new-here',
      anchors: ['project-row', 'projects-add'],
      title: newInFolderTitle,
      text: {
        id: 'veskTour.projects.newText',
        defaultMessage:
          'Hover over a folder and click its +, “New session here”. The chat opens in that folder and is listed under it. The first time, I’ll show you around the chat too.',
      },
      wordsBy: {
        'projects-add': {
          title: newInFolderTitle,
          text: {
            id: 'veskTour.projects.newAfterAddText',
            defaultMessage:
              'Once you’ve added a folder, hover over it and click its +, “New session here”. The chat opens in that folder and is listed under it. The first time, I’ll show you around the chat too.',
          },
        },
      },
    },
  ],
  build: [
    {
      id: 'composer',
      anchors: ['composer-agent', 'composer-build'],
      features: [featureTiles.buildSessions],
      title: { id: 'veskTour.build.composerTitle', defaultMessage: 'Tell me what you need' },
      text: {
        id: 'veskTour.build.composerText',
        defaultMessage:
          'I work in this project’s folder. In “Autonomous” mode, I use my tools without asking. You can choose a different mode for new chats in Settings › Chat. You’ll see every step I take.',
      },
      wordsBy: {
        'composer-build': {
          title: { id: 'veskTour.build.composerBuildTitle', defaultMessage: 'Describe your app' },
          text: {
            id: 'veskTour.build.composerBuildText',
            defaultMessage:
              'This chat uses the build model, which makes whole apps. Tell me what the app should do and who it’s for.',
          },
        },
      },
    },
    {
      id: 'no-nodes',
      anchors: ['composer-no-nodes'],
      title: { id: 'veskTour.build.noNodesTitle', defaultMessage: 'No model yet' },
      text: {
        id: 'veskTour.build.noNodesText',
        defaultMessage:
          'I need a model before I can answer. Click “Open Engine” to run one on your Mac. To use a cloud model, go to Nodes and click “New node”.',
      },
    },
    {
      id: 'chip',
      anchors: ['model-chip'],
      needs: 'builds',
      title: { id: 'veskTour.build.chipTitle', defaultMessage: 'Chat or build' },
      text: {
        id: 'veskTour.build.chipText',
        defaultMessage:
          'Once you have a node, this menu includes “Other models and providers…”. There, “Vesk” sends each message to a free node, and “Vesk · Build” builds whole apps.',
      },
    },
    {
      id: 'how',
      anchors: [],
      needs: 'builds',
      title: { id: 'veskTour.build.howTitle', defaultMessage: 'How a build runs' },
      text: {
        id: 'veskTour.build.howText',
        defaultMessage:
          'I make a plan and split the app into parts, and your nodes build them at the same time. Then I put the parts together and fix any failing tests. You can follow along in the “Swarm run” panel.',
      },
    },
    {
      id: 'result',
      anchors: [],
      needs: 'builds',
      title: { id: 'veskTour.build.resultTitle', defaultMessage: 'What a good reply looks like' },
      text: {
        id: 'veskTour.build.resultText',
        defaultMessage:
          'You’ll see my answer along with the steps behind it. If a step needs your approval, I’ll stop and wait for you. With the build model, “Swarm run” shows the parts of your app.',
      },
    },
    {
      id: 'loop',
      anchors: ['composer-loop'],
      title: { id: 'veskTour.build.loopTitle', defaultMessage: 'Repeat a chat’s work' },
      text: {
        id: 'veskTour.build.loopText',
        defaultMessage:
          'A loop repeats a chat’s work, for example until a check passes. You can start and stop it here. Chats that use the build model can’t loop.',
      },
    },
    {
      id: 'tools',
      anchors: ['nav-extensions', 'nav-skills'],
      title: { id: 'veskTour.build.toolsTitle', defaultMessage: 'Help me do more' },
      text: {
        id: 'veskTour.build.toolsText',
        defaultMessage:
          'The sidebar has three pages for this. MCPs give me tools, skills teach me how to do a job, and memories hold what I should know in later chats.',
      },
    },
    {
      id: 'nodes',
      anchors: ['nav-nodes'],
      needs: 'builds',
      title: { id: 'veskTour.build.nodesTitle', defaultMessage: 'Choose who builds' },
      text: {
        id: 'veskTour.build.nodesText',
        defaultMessage:
          'Builds run on the nodes in your swarm pool. To use a strategy instead, choose it on the Nodes page, under “Swarm builds use”.',
      },
    },
  ],
  benchmark: [
    {
      id: 'family',
      anchors: ['testid:bench-family-toggle'],
      features: [featureTiles.benchmarks],
      title: { id: 'veskTour.benchmark.familyTitle', defaultMessage: 'Two benchmarks for your models' },
      text: {
        id: 'veskTour.benchmark.familyText',
        defaultMessage:
          'In Tarrock, models build a payments service from a specification. In Vivod 2.0, they solve tasks in an Atlassian Vivod app. Both are scored the same way every time.',
      },
    },
    {
      id: 'tools',
      needs: 'benchmarks',
      anchors: ['bench-tools'],
      title: { id: 'veskTour.benchmark.toolsTitle', defaultMessage: 'Install the tools once' },
      text: {
        id: 'veskTour.benchmark.toolsText',
        defaultMessage:
          '“Install benchmark tools” downloads the Python, Node and video tools that a run needs. The download size is shown above the button. You can’t start a run until it says “Benchmark tools ready” here.',
      },
    },
    {
      id: 'forge-kit',
      needs: 'benchmarks',
      anchors: ['bench-forge-kit'],
      title: { id: 'veskTour.benchmark.kitTitle', defaultMessage: 'Prepare the Vivod kit' },
      text: {
        id: 'veskTour.benchmark.kitText',
        defaultMessage:
          'Once the tools are installed, click “Prepare Vivod kit”. It downloads Atlassian’s Vivod runtime once and checks every file. “Run 2 builds” stays greyed out until that’s done.',
      },
    },
    {
      id: 'setup',
      needs: 'benchmarks',
      anchors: ['bench-entrant', 'bench-setup'],
      title: benchmarkSetupTitle,
      text: {
        id: 'veskTour.benchmark.setupWhoText',
        defaultMessage:
          'Under “New run”, choose “Swarm” to let your nodes build together, or “Single model” to test one model. For a single model, choose both the provider and the model.',
      },
      wordsBy: {
        'bench-setup': {
          title: benchmarkSetupTitle,
          text: {
            id: 'veskTour.benchmark.setupForgeText',
            defaultMessage:
              'Vivod 2.0 tests one model at a time. Choose a provider and a model under “New run”. “Run 2 builds” stays greyed out until you’ve chosen both.',
          },
        },
      },
    },
    {
      id: 'nodes',
      needs: 'benchmarks',
      anchors: ['bench-nodes'],
      title: { id: 'veskTour.benchmark.nodesTitle', defaultMessage: 'How many nodes to use' },
      text: {
        id: 'veskTour.benchmark.nodesText',
        defaultMessage:
          'Choose how many nodes share the build: up to 3, but no more than are switched on in your pool. The sampling values below apply to this run only. If you leave one empty, each model uses its own.',
      },
    },
    {
      id: 'run',
      needs: 'benchmarks',
      anchors: ['bench-run'],
      title: { id: 'veskTour.benchmark.runTitle', defaultMessage: 'Start the run' },
      text: {
        id: 'veskTour.benchmark.runWhenReadyText',
        defaultMessage:
          'When everything is ready, click this button to start the run. With local models, it can take a long time. You can cancel it here while it’s running.',
      },
    },
    {
      id: 'results',
      anchors: ['testid:benchmark-section', 'benchmark'],
      headPx: 120,
      title: { id: 'veskTour.benchmark.resultsTitle', defaultMessage: 'Your runs' },
      text: {
        id: 'veskTour.benchmark.resultsText',
        defaultMessage: 'All your runs are listed here. Open one to see its score and what it cost.',
      },
    },
  ],
}
