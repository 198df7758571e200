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
      title: { id: 'veskTour.vevev.title', defaultMessage: 'Agents that wake by themselves' },
      text: {
        id: 'veskTour.vevev.text',
        defaultMessage:
          'Each agent has a folder with a vevev.yaml, which says what it does. It wakes on a schedule and does its job. A wake-up is called a tick, and you find every tick under its agent here.',
      },
    },
    {
      id: 'desk',
      anchors: ['testid:desk-actions', 'testid:qv-empty-state'],
      title: { id: 'veskTour.vevev.deskTryTitle', defaultMessage: 'Try the agent once' },
      text: {
        id: 'veskTour.vevev.deskTryText',
        defaultMessage:
          'A stopped agent has two buttons here. “Run once” wakes it a single time, and “Start schedule” lets it go on by itself. A good first tick fills “Result” and adds a row in the sidebar. What the agent asks of you is under “Needs you”.',
      },
      wordsBy: {
        'testid:qv-empty-state': {
          title: { id: 'veskTour.vevev.deskTitle', defaultMessage: 'Your agent’s desk' },
          text: {
            id: 'veskTour.vevev.deskEmptyText',
            defaultMessage:
              'You have no agent yet. As soon as you have one, its desk appears here. There you start it, and see what it found.',
          },
        },
      },
    },
    {
      id: 'add',
      anchors: ['agentwork-add'],
      title: { id: 'veskTour.vevev.addTitle', defaultMessage: 'Add an agent you have' },
      text: {
        id: 'veskTour.vevev.addText',
        defaultMessage: 'If a folder already has a vevev.yaml, press “Add existing” and choose that folder.',
      },
    },
    {
      id: 'new',
      anchors: ['agentwork-new'],
      title: { id: 'veskTour.vevev.firstTitle', defaultMessage: 'Create a new agent' },
      text: {
        id: 'veskTour.vevev.firstText',
        defaultMessage:
          '“New agent” opens a form. It asks for a folder, a name, a charter that describes the job, and a schedule.',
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
        defaultMessage: 'Press “New agent”. I go on as soon as the form is open.',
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
          'The agent works from this folder and keeps its records here. Type a path, or press “Pick” to choose a folder, and “Name” is filled in from it. “Title” is what the sidebar shows.',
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
          'Describe the agent’s job, its limits and what it must ask you first. Every agent needs a charter. I store it in the folder as CHARTER.md.',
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
          'Choose how often the agent wakes, from every 15 minutes to daily, or type a value of your own, such as 90m. Then set its timezone, hours and days. With “always open” it may wake at any time.',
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
          'Select the MCPs that this agent needs. Set them up and test them on the MCPs page first. You can leave “Advanced workflow”, further down, as it is.',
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
          'Press “Create agent”. If something is missing, a red note says what. Otherwise the agent’s desk opens, where you can try “Run once”.',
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
          'Your chats start in a project folder, and I work from there. I can reach your other files too. In Settings › Chat you choose when I ask you first.',
      },
    },
    {
      id: 'add',
      anchors: ['projects-add'],
      title: { id: 'veskTour.projects.addTitle', defaultMessage: 'Add a project folder' },
      text: {
        id: 'veskTour.projects.addText',
        defaultMessage:
          'Press + and choose a folder. It can be a repository that you have, or an empty folder. It is listed here at once.',
      },
    },
    {
      id: 'new-here',
      anchors: ['project-row', 'projects-add'],
      title: newInFolderTitle,
      text: {
        id: 'veskTour.projects.newText',
        defaultMessage:
          'Point at a folder and press its +, “New session here”. The chat opens in that folder and is listed under it. The first time, I show you around the chat too.',
      },
      wordsBy: {
        'projects-add': {
          title: newInFolderTitle,
          text: {
            id: 'veskTour.projects.newAfterAddText',
            defaultMessage:
              'Once you have added a folder, point at it and press its +, “New session here”. The chat opens in that folder and is listed under it. The first time, I show you around the chat too.',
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
          'I work from this project’s folder. In “Autonomous” mode I use my tools without asking. For new chats you can choose another mode in Settings › Chat. You see every step that I take.',
      },
      wordsBy: {
        'composer-build': {
          title: { id: 'veskTour.build.composerBuildTitle', defaultMessage: 'Describe your app' },
          text: {
            id: 'veskTour.build.composerBuildText',
            defaultMessage:
              'This chat is on the build model, which makes whole apps. Tell me what the app should do and who will use it.',
          },
        },
      },
    },
    {
      id: 'no-nodes',
      anchors: ['composer-no-nodes'],
      title: { id: 'veskTour.build.noNodesTitle', defaultMessage: 'Nothing can answer yet' },
      text: {
        id: 'veskTour.build.noNodesText',
        defaultMessage:
          'I need a model before I can answer. Press “Open Engine” to run one on your Mac. For a cloud model, go to Nodes and press “New node”.',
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
          'Once you have a node, this menu has “Other models and providers…”. There, “Vesk” gives each of your messages to one free node, and “Vesk · Build” makes a whole app.',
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
          'I make a plan and split the app into parts. Your nodes build the parts at the same time. Then I put them together and fix the tests that fail. You can follow it all in the panel “Swarm run”.',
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
          'You get my answer together with the steps behind it. When a step needs your approval, I stop and wait for you. On the build model, “Swarm run” shows the parts of your app.',
      },
    },
    {
      id: 'loop',
      anchors: ['composer-loop'],
      title: { id: 'veskTour.build.loopTitle', defaultMessage: 'Let a chat repeat' },
      text: {
        id: 'veskTour.build.loopText',
        defaultMessage:
          'A loop repeats the work of a chat, for example until a check passes. You start and stop it here. Chats on the build model can’t loop.',
      },
    },
    {
      id: 'tools',
      anchors: ['nav-extensions', 'nav-skills'],
      title: { id: 'veskTour.build.toolsTitle', defaultMessage: 'Help me do more' },
      text: {
        id: 'veskTour.build.toolsText',
        defaultMessage:
          'The sidebar has three pages for this. MCPs give me tools, skills tell me how to do a job, and memories keep what I should know in later chats.',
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
          'Builds run on the nodes of your swarm pool. If you prefer a strategy, choose it on the Nodes page, under “Swarm builds use”.',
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
          '“Install benchmark tools” downloads the Python, Node and video tools that a run needs. You see the size above the button. The run button at the top stays grey until it says “Benchmark tools ready” here.',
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
          'When the tools are installed, press “Prepare Vivod kit”. It downloads Atlassian’s Vivod runtime once and checks every file. “Run 2 builds” stays grey until then.',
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
          'Under “New run”, choose “Swarm” to let your nodes build, or “Single model” to test one model. A single model needs both its provider and the model.',
      },
      wordsBy: {
        'bench-setup': {
          title: benchmarkSetupTitle,
          text: {
            id: 'veskTour.benchmark.setupForgeText',
            defaultMessage:
              'Vivod 2.0 tests one model at a time. Choose its provider and the model under “New run”. “Run 2 builds” stays grey until you have chosen both.',
          },
        },
      },
    },
    {
      id: 'nodes',
      needs: 'benchmarks',
      anchors: ['bench-nodes'],
      title: { id: 'veskTour.benchmark.nodesTitle', defaultMessage: 'How many nodes build' },
      text: {
        id: 'veskTour.benchmark.nodesText',
        defaultMessage:
          'Choose how many nodes share the build: up to 3, but no more than your pool has switched on. The sampling values below are for this run. Where you leave one empty, each model uses its own.',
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
          'When everything is ready, start the run with this button. Local models need a long time for it. While it runs, you can cancel it here.',
      },
    },
    {
      id: 'results',
      anchors: ['testid:benchmark-section', 'benchmark'],
      headPx: 120,
      title: { id: 'veskTour.benchmark.resultsTitle', defaultMessage: 'Find your runs here' },
      text: {
        id: 'veskTour.benchmark.resultsText',
        defaultMessage: 'Every run is listed here. Open one to see its score and what it cost.',
      },
    },
  ],
}
