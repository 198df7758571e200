import { onlyWith } from './only-with.ts'
import type { StepWords, TourSteps } from './tour-step.ts'

const skillsTitle = { id: 'veskTour.skillsTitle', defaultMessage: 'Skills tell me how' }
const memoriesTitle = { id: 'veskTour.memories.listTitle', defaultMessage: 'What I remember' }

export const firstChat: StepWords = {
  title: { id: 'veskTour.sessions.firstTitle', defaultMessage: 'Start your first chat' },
  text: {
    id: 'veskTour.sessions.firstText',
    defaultMessage:
      'Press the + beside “Projects” in the sidebar to add a project folder. Then point at the folder, press its +, “New session here”, and send me a message.',
  },
}

export const libraryTours: TourSteps = {
  sessions: [
    {
      id: 'intro',
      anchors: ['sessions-header', 'nav-sessions'],
      title: { id: 'veskTour.sessions.title', defaultMessage: 'All your chats' },
      text: {
        id: 'veskTour.sessions.introText',
        defaultMessage:
          'This page keeps the chats of all your projects. Each is a card, and the newest come first. Open one to go on where you stopped.',
      },
    },
    {
      id: 'first',
      anchors: ['sessions-list', 'sessions-empty'],
      headPx: 170,
      title: { id: 'veskTour.sessions.cardsTitle', defaultMessage: 'What a card can do' },
      text: {
        id: 'veskTour.sessions.cardsText',
        defaultMessage:
          'Click a card to open its chat. Point at it, and you can open it in a new window, rename, duplicate, export or delete it. Press ⌘F to search.',
      },
      wordsBy: {
        'sessions-empty': firstChat,
      },
    },
    {
      id: 'import',
      anchors: ['sessions-import'],
      title: { id: 'veskTour.sessions.importTitle', defaultMessage: 'Bring a chat along' },
      text: {
        id: 'veskTour.sessions.importText',
        defaultMessage:
          '“Import session” opens a .json file that was exported on another Mac. To see what I kept from your chats, go to Memories.',
      },
    },
  ],
  mcps: [
    {
      id: 'intro',
      anchors: ['mcps-header', 'nav-extensions'],
      title: { id: 'veskTour.mcps.introTitle', defaultMessage: 'MCPs give me tools' },
      text: {
        id: 'veskTour.mcps.introText',
        defaultMessage:
          'An MCP server adds tools that I can use in a chat. Those that are switched on load in every new chat, so switch on only servers that you trust.',
      },
    },
    {
      id: 'bundled',
      anchors: ['mcps-web-actions', 'mcps-web', 'mcps-bundled'],
      title: { id: 'veskTour.mcps.webTitle', defaultMessage: 'Let me search the web' },
      text: {
        id: 'veskTour.mcps.webText',
        defaultMessage:
          'This server searches the web, and needs no key for it. Save its settings, then press “Test connection”. It should say “Connected” and list its tools.',
      },
    },
    {
      id: 'documents',
      anchors: ['mcps-documents-actions', 'mcps-documents-form', 'mcps-documents'],
      title: { id: 'veskTour.mcps.documentsTitle', defaultMessage: 'Let me work with documents' },
      text: {
        id: 'veskTour.mcps.documentsText',
        defaultMessage:
          'This server reads and creates PDF, Word, Excel and PowerPoint files. Press “Choose” to say where new files go. Then save the settings and press “Test connection”.',
      },
    },
    {
      id: 'list',
      anchors: ['mcps-list'],
      headPx: 184,
      title: { id: 'veskTour.mcps.listTitle', defaultMessage: 'Switch tools on and off' },
      text: {
        id: 'veskTour.mcps.listText',
        defaultMessage:
          'What is on is listed under “Default extensions”, and what is off under “Available extensions”. The switches decide what new chats get. Image Generation and Voice Takes are off at first.',
      },
    },
    {
      id: 'add',
      anchors: ['mcps-add'],
      title: { id: 'veskTour.mcps.addTitle', defaultMessage: 'Add a server yourself' },
      text: {
        id: 'veskTour.mcps.addText',
        defaultMessage:
          'Press “Add custom extension” and give it a name. Choose “STDIO” and type a command for this Mac, or “HTTP” and type a web address. Keys go under “Environment Variables”. At the end, press “Add Extension”.',
      },
    },
  ],
  skills: [
    {
      id: 'intro',
      anchors: ['skills-list', 'skills-none', 'nav-skills'],
      headPx: 160,
      title: skillsTitle,
      text: {
        id: 'veskTour.skills.listText',
        defaultMessage:
          'A skill describes how to do a job, and I follow it when a chat needs it. The list says where each one comes from: “Learned by Vesk”, “This project”, “Yours” or “Built in”.',
      },
      wordsBy: {
        'skills-none': {
          title: skillsTitle,
          text: {
            id: 'veskTour.skills.noneText',
            defaultMessage:
              'A skill describes how to do a job, and I follow it when a chat needs it. You don’t have any yet.',
          },
        },
      },
    },
    {
      id: 'detail',
      anchors: ['skills-detail-head', 'skills-empty'],
      title: { id: 'veskTour.skills.detailTitle', defaultMessage: 'Look inside a skill' },
      text: {
        id: 'veskTour.skills.detailText',
        defaultMessage:
          'Pick a skill in the list to see what it is for, where its SKILL.md is and which steps I follow. Skills of your own have “Edit” and “Delete”, built-in ones don’t.',
      },
      wordsBy: {
        'skills-empty': {
          title: { id: 'veskTour.skills.firstTitle', defaultMessage: 'Write your first skill' },
          text: {
            id: 'veskTour.skills.firstText',
            defaultMessage:
              'In ~/.agents/skills, make a folder for each job and put a file named SKILL.md in it. The file starts with a line “---”, a line that begins with “description:”, and “---” again. Below that, write the steps.',
          },
        },
      },
    },
    {
      id: 'make',
      anchors: ['skills-ask-ai', 'skills-detail-head'],
      title: { id: 'veskTour.skills.makeTitle', defaultMessage: 'Let me write one' },
      text: {
        id: 'veskTour.skills.makeText',
        defaultMessage:
          'Pick a skill that is close to what you need, press “Ask AI about it” and tell me what yours should do. I write the new SKILL.md, and you find it here under “Yours”.',
      },
    },
  ],
  memories: [
    {
      id: 'intro',
      anchors: ['memories-list', 'memories-none', 'nav-memories'],
      title: memoriesTitle,
      text: {
        id: 'veskTour.memories.listText',
        defaultMessage:
          'These facts stay with me between chats, such as your stack or how you name branches. Those under “Global” hold in every project, those under “This project” only here. Click one to read it, or search above.',
      },
      wordsBy: {
        'memories-none': {
          title: memoriesTitle,
          text: {
            id: 'veskTour.memories.noneText',
            defaultMessage:
              'I can keep facts between chats, such as your stack or how you name branches. There are none yet.',
          },
        },
      },
    },
    {
      id: 'make',
      anchors: ['memories-empty', 'testid:memory-detail'],
      title: { id: 'veskTour.memories.makeTitle', defaultMessage: 'How a memory is made' },
      text: {
        id: 'veskTour.memories.makeText',
        defaultMessage:
          'Ask me in a chat to remember something. Or press “Save” when I suggest a memory on a card under my reply. In “Autonomous” mode I may also keep one without asking. You choose the mode in Settings › Chat.',
      },
    },
    {
      id: 'detail',
      anchors: ['testid:memory-detail', 'memories-empty'],
      title: { id: 'veskTour.memories.detailTitle', defaultMessage: 'Change or delete a memory' },
      text: {
        id: 'veskTour.memories.detailText',
        defaultMessage:
          'Here you read a memory and see where it came from. Use “Edit” when it is wrong, “Delete” when it should go, and “Ask AI about it” to discuss it with me.',
      },
      wordsBy: {
        'memories-empty': {
          title: { id: 'veskTour.memories.cardTitle', defaultMessage: 'When I suggest memories' },
          text: {
            id: 'veskTour.memories.cardText',
            defaultMessage:
              'I suggest memories while “Ask before saving memories” is on, as it is at first. You can change that in Settings › Chat.',
          },
        },
      },
    },
  ],
  images: [
    {
      id: 'intro',
      anchors: ['images-header', 'nav-images'],
      title: { id: 'veskTour.imagesTitle', defaultMessage: 'Pictures that I make' },
      text: {
        id: 'veskTour.imagesText',
        defaultMessage:
          'Every picture that I make for you comes here. You can find it again, copy its path or open the folder it is in.',
      },
    },
    ...onlyWith(
      'images',
      ['images-empty'],
      [
        {
          id: 'first',
          anchors: ['testid:images-grid', 'images-empty'],
          headPx: 312,
          title: { id: 'veskTour.images.openTitle', defaultMessage: 'Take a closer look' },
          text: {
            id: 'veskTour.images.openText',
            defaultMessage:
              'Click a picture to see its prompt, model, size, seed and render time. There, “Reveal in Finder” shows the file, “Copy path” copies its place, “Open session” opens its chat and “Delete” removes it.',
          },
          wordsBy: {
            'images-empty': {
              title: { id: 'veskTour.images.firstTitle', defaultMessage: 'Make your first picture' },
              text: {
                id: 'veskTour.images.firstText',
                defaultMessage:
                  'Image Generation is off at first. Switch it on in MCPs, then ask me for a picture in a new chat.',
              },
            },
          },
        },
        {
          id: 'settings',
          anchors: ['nav-settings'],
          title: { id: 'veskTour.images.settingsTitle', defaultMessage: 'Choose the picture model' },
          text: {
            id: 'veskTour.images.settingsText',
            defaultMessage:
              'In Settings › Images you choose the default model. “Test render” makes one picture of 512 × 512 pixels, so you can see that it works.',
          },
        },
      ],
    ),
  ],
  voices: [
    {
      id: 'intro',
      anchors: ['voices-header', 'nav-voices'],
      title: { id: 'veskTour.voicesTitle', defaultMessage: 'Voice takes that I make' },
      text: {
        id: 'veskTour.voicesText',
        defaultMessage:
          'Every voice take comes here, the newest first. I can’t hear them, so play a take yourself before you use it.',
      },
    },
    ...onlyWith(
      'voices',
      ['voices-empty'],
      [
        {
          id: 'first',
          anchors: ['testid:voices-list', 'voices-empty'],
          headPx: 285,
          title: { id: 'veskTour.voices.playTitle', defaultMessage: 'Listen to a take' },
          text: {
            id: 'veskTour.voices.playText',
            defaultMessage:
              'Press play to listen. The card also shows the text, the speaker, the model and the checks of the judge. Below are “Open session” for its chat, “Reveal in Finder”, “Copy path” and “Delete”.',
          },
          wordsBy: {
            'voices-empty': {
              title: { id: 'veskTour.voices.firstTitle', defaultMessage: 'Make your first take' },
              text: {
                id: 'veskTour.voices.firstText',
                defaultMessage:
                  'First enter the path of the runner in Settings › Voice. Then switch on Voice Takes in MCPs, and ask me in a new chat to speak a line.',
              },
            },
          },
        },
        {
          id: 'settings',
          anchors: ['nav-settings'],
          title: { id: 'veskTour.voices.settingsTitle', defaultMessage: 'What a take needs' },
          text: {
            id: 'veskTour.voices.settingsText',
            defaultMessage:
              'In Settings › Voice you set the runner and see the voice models that are allowed. Without a runner there are no takes, because I never make them on this Mac instead.',
          },
        },
      ],
    ),
  ],
}
