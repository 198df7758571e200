import { nodesTabPath, swarmMlxTabPath } from '../../foundation/navigation/page-paths.ts'
import { featureTiles } from './feature-tiles.ts'
import type { TourSteps } from './tour-step.ts'

export const firstStepsTours: TourSteps = {
  nux: [
    {
      id: 'hello',
      anchors: [],
      wide: true,
      features: [
        featureTiles.whatIsVesk,
        featureTiles.agentSessions,
        featureTiles.buildSessions,
        featureTiles.benchmarks,
        featureTiles.nodes,
        featureTiles.providers,
        featureTiles.images,
        featureTiles.voices,
      ],
      title: { id: 'veskTour.nux.helloTitle', defaultMessage: 'Hello, I’m Vesk' },
      text: {
        id: 'veskTour.nux.helloText',
        defaultMessage:
          'I’m an assistant that works on your computer, using the models you choose. I answer questions, build software with you and look after agents.',
      },
    },
    {
      id: 'engine',
      anchors: [],
      needs: 'localModels',
      wide: true,
      features: [
        featureTiles.mlxEngine,
        featureTiles.singleMac,
        featureTiles.distributed,
        featureTiles.ngram,
        featureTiles.speed,
        featureTiles.memoryLock,
        featureTiles.link,
      ],
      title: { id: 'veskTour.nux.engineTitle', defaultMessage: 'Where models run' },
      text: {
        id: 'veskTour.nux.engineText',
        defaultMessage:
          'All my answers come from a model. It can run with a cloud provider, or on your own Macs with my engine, Quorvane MLX.',
      },
    },
    {
      id: 'kinds',
      anchors: [],
      wide: true,
      features: [
        {
          ...featureTiles.agentSessions,
          label: { id: 'veskTour.nux.kindVevev', defaultMessage: 'Voruv Ozod' },
          line: {
            id: 'veskTour.nux.kindVevevLine',
            defaultMessage: 'Agents, each in its own folder with a vevev.yaml that says what it does.',
          },
        },
        {
          ...featureTiles.buildSessions,
          needs: 'builds',
          label: { id: 'veskTour.nux.kindBuild', defaultMessage: 'Projects' },
          line: {
            id: 'veskTour.nux.kindBuildLine',
            defaultMessage:
              'Chats in a project folder. For big jobs, the build model plans the work and shares it among your nodes.',
          },
        },
        { ...featureTiles.buildSessions, without: 'builds' },
        {
          ...featureTiles.benchmarks,
          label: { id: 'veskTour.nux.kindBench', defaultMessage: 'Benchmark' },
          line: {
            id: 'veskTour.nux.kindBenchLine',
            defaultMessage: 'Give every model the same tasks and compare the results.',
          },
        },
      ],
      title: { id: 'veskTour.nux.kindsTitle', defaultMessage: 'Three kinds of work' },
      text: {
        id: 'veskTour.nux.kindsText',
        defaultMessage: 'Each one has a section in the sidebar. I’ll show you how it works when you first go there.',
      },
    },
    {
      id: 'practice',
      anchors: ['testid:nodes-new'],
      route: nodesTabPath('nodes'),
      requires: 'nav-nodes',
      practice: true,
      waitFor: 'testid:new-node-dialog',
      doneWhen: 'practice-node',
      doItForMe: 'practice-node',
      title: { id: 'veskTour.nux.practiceTitle', defaultMessage: 'Try making a node' },
      text: {
        id: 'veskTour.nux.practiceText',
        defaultMessage:
          'I’ve made up a provider for you to practise with. It’s the one marked “Practice”. Now click “New node”.',
      },
    },
    {
      id: 'practice-dialog',
      anchors: ['new-node-panel', 'testid:new-node-dialog'],
      headPx: 400,
      requires: 'nav-nodes',
      practice: true,
      waitFor: 'practice-node',
      backWhenGone: 'testid:new-node-dialog',
      subStep: true,
      title: { id: 'veskTour.nux.dialogTitle', defaultMessage: 'Fill in the new node' },
      text: {
        id: 'veskTour.nux.dialogText',
        defaultMessage:
          'Choose “An endpoint”, “Vesk tour practice provider” and “practice-model”. Then name the node and click “Create node”.',
      },
    },
    {
      id: 'practice-made',
      anchors: ['practice-node'],
      route: nodesTabPath('nodes'),
      requires: 'nav-nodes',
      practice: true,
      title: { id: 'veskTour.nux.madeTitle', defaultMessage: 'Your practice node' },
      text: {
        id: 'veskTour.nux.madeText',
        defaultMessage:
          'Here it is, marked “Practice”. It can’t answer, because there’s no real model behind it. I’ll remove it when the tour ends.',
      },
    },
    {
      id: 'used',
      anchors: ['testid:use-selectors'],
      route: nodesTabPath('nodes'),
      requires: 'nav-nodes',
      practice: true,
      title: { id: 'veskTour.nux.usedTitle', defaultMessage: 'Where you choose nodes' },
      text: {
        id: 'veskTour.nux.usedText',
        defaultMessage:
          'Choose what new chats start on and what swarm builds use here. To change the node in a chat, click the model’s name below the message box. Before a benchmark, you choose how many nodes it can use.',
      },
    },
    {
      id: 'mlx',
      anchors: ['testid:mlx-setup-strip'],
      route: swarmMlxTabPath('engine'),
      requires: 'nav-quorvane-swarm',
      needs: 'localModels',
      title: { id: 'veskTour.nux.mlxTitle', defaultMessage: 'Models on this Mac' },
      text: {
        id: 'veskTour.nux.mlxText',
        defaultMessage:
          'My own engine, Quorvane MLX, runs models on this Mac. It takes four steps to get from no model to a node: Your Macs, Models, Run it and Nodes.',
      },
    },
    {
      id: 'mlx-model',
      anchors: ['practice-mlx-model', 'testid:model-matrix'],
      route: swarmMlxTabPath('models'),
      requires: 'nav-quorvane-swarm',
      needs: 'localModels',
      practiceModel: true,
      title: { id: 'veskTour.nux.mlxModelTitle', defaultMessage: 'Your models' },
      text: {
        id: 'veskTour.nux.mlxModelText',
        defaultMessage:
          'All the models on your Macs are listed here. The row marked “Practice” shows where a download will appear. You’ll find models to download under “Hugging Face”.',
      },
    },
    {
      id: 'mlx-run',
      anchors: ['mlx-mount-picker', 'testid:placement-card', 'testid:mlx-setup-strip'],
      route: swarmMlxTabPath('engine'),
      requires: 'nav-quorvane-swarm',
      needs: 'localModels',
      title: { id: 'veskTour.nux.mlxRunTitle', defaultMessage: 'From model to node' },
      text: {
        id: 'veskTour.nux.mlxRunText',
        defaultMessage:
          'Once you have a model, choose it here. Under “Run on this Mac”, click “Run” to start it. Then click “Save as node” so your chats can use it.',
      },
    },
    {
      id: 'ready',
      anchors: [],
      without: 'provider',
      final: 'provider',
      title: { id: 'veskTour.nux.readyTitle', defaultMessage: 'What comes next' },
      text: {
        id: 'veskTour.nux.readyText',
        defaultMessage:
          'I’ve removed everything I made up for practice. Next, you’ll need a real provider. I can show you how to set one up now, or when you first open Providers.',
      },
    },
    {
      id: 'ready-to-chat',
      anchors: [],
      needs: 'provider',
      final: 'chat',
      title: { id: 'veskTour.nux.readyTitle', defaultMessage: 'What comes next' },
      text: {
        id: 'veskTour.nux.chatText',
        defaultMessage:
          'I’ve removed everything I made up for practice. Your provider is set up, so start a session and ask me something.',
      },
    },
  ],
}
