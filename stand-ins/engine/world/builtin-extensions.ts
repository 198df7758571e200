interface BuiltinTool {
  name: string
  description: string
  /** Its inputs; a name that ends in "?" is optional, a type that ends in "[]" is a list. */
  inputs: Record<string, string>
}

export interface BuiltinExtension {
  name: string
  display_name: string
  enabled: boolean
  timeout?: number
  description: string
  bundled: true
  tools: BuiltinTool[]
}

const tool = (name: string, description: string, inputs: Record<string, string> = {}): BuiltinTool => ({
  name,
  description,
  inputs,
})

/** The extensions that are part of the engine. */
export const builtinExtensions: BuiltinExtension[] = [
  {
    name: 'developer',
    display_name: 'Developer',
    enabled: true,
    timeout: 300,
    description: 'General development tools useful for software engineering.',
    bundled: true,
    tools: [
      tool('shell', 'Runs a command and gives its output.', { command: 'string', 'timeout?': 'integer' }),
      tool('text_editor', 'Views, writes and edits text files.', {
        command: 'string',
        path: 'string',
        'view_range?': 'integer[]',
        'file_text?': 'string',
        'old_str?': 'string',
        'new_str?': 'string',
      }),
    ],
  },
  {
    name: 'computercontroller',
    display_name: 'Computer Controller',
    enabled: false,
    timeout: 300,
    description: "General computer control tools that don't require you to be a developer or engineer.",
    bundled: true,
    tools: [
      tool('web_scrape', 'Reads a web page and keeps a copy.', { url: 'string' }),
      tool('automation_script', 'Runs a small script.', { language: 'string', script: 'string' }),
      tool('computer_control', 'Controls the programs of this computer.', { script: 'string' }),
      tool('xlsx_tool', 'Reads and changes spreadsheets.', { path: 'string', operation: 'string' }),
      tool('docx_tool', 'Reads and changes text documents.', { path: 'string', operation: 'string' }),
      tool('pdf_tool', 'Reads the text of PDF files.', { path: 'string' }),
      tool('cache', 'Lists and reads kept copies.', { command: 'string' }),
    ],
  },
  {
    name: 'autovisualiser',
    display_name: 'Auto Visualiser',
    enabled: false,
    timeout: 300,
    description: 'Data visualization and UI generation tools',
    bundled: true,
    tools: [tool('show_chart', 'Draws a chart of the data.', { data: 'object', 'kind?': 'string' })],
  },
  {
    name: 'memory',
    display_name: 'Memory',
    enabled: true,
    timeout: 300,
    description: 'Teach Vesk your preferences as you go.',
    bundled: true,
    tools: [
      tool(
        'remember_memory',
        'Keeps something that will matter in later chats: for this project, or for all of them if it is global.',
        { category: 'string', data: 'string', 'tags?': 'string[]', is_global: 'boolean' },
      ),
      tool('retrieve_memories', 'Gives the memories of a category, or of all of them with “*”.', {
        category: 'string',
        is_global: 'boolean',
      }),
      tool('remove_specific_memory', 'Forgets one memory, named by its whole text.', {
        category: 'string',
        memory_content: 'string',
        is_global: 'boolean',
      }),
      tool('remove_memory_category', 'Forgets all memories of a category.', {
        category: 'string',
        is_global: 'boolean',
      }),
    ],
  },
  {
    name: 'tutorial',
    display_name: 'Tutorial',
    enabled: false,
    description: 'Access interactive tutorials and guides',
    bundled: true,
    tools: [tool('load', 'Opens a tutorial.', { name: 'string' })],
  },
  {
    name: 'imagegen',
    display_name: 'Image Generation',
    enabled: false,
    timeout: 900,
    description: 'Render images locally with open models (ERNIE-Image, FLUX.2, Qwen-Image).',
    bundled: true,
    tools: [
      tool('generate_image', 'Renders an image.', { prompt: 'string', 'width?': 'integer', 'height?': 'integer' }),
    ],
  },
  {
    name: 'voicegen',
    display_name: 'Voice Takes',
    enabled: false,
    timeout: 3600,
    description:
      "Voice script lines through the content repo's voice runner (MOSS-TTS, CosyVoice3, VoxCPM2) and keep every take.",
    bundled: true,
    tools: [
      tool('voice_take', 'Voices a line.', { text: 'string', 'speaker?': 'string' }),
      tool('voice_judge', 'Judges a take.', { take: 'string' }),
      tool('voice_verdict', 'Accepts or refuses a take.', { take: 'string', verdict: 'string' }),
    ],
  },
]

/** Extensions that run inside every session and are not configured. */
export const platformExtensions: Omit<BuiltinExtension, 'enabled' | 'timeout'>[] = [
  {
    name: 'skills',
    display_name: 'Skills',
    description: 'Finds and loads skills.',
    bundled: true,
    tools: [tool('load', 'Gives the text of a skill.', { source: 'string' })],
  },
  {
    name: 'extensionmanager',
    display_name: 'Extension Manager',
    description: 'Finds, switches on and switches off extensions.',
    bundled: true,
    tools: [
      tool('search_available_extensions', 'Lists the extensions that can be switched on.'),
      tool('manage_extensions', 'Switches an extension on or off.', { action: 'string', extension_name: 'string' }),
    ],
  },
]

export const toolsOfBuiltin = (name: string) =>
  [...builtinExtensions, ...platformExtensions].find((extension) => extension.name === name)?.tools ?? []

export const inputSchemaOf = ({ inputs }: BuiltinTool) => ({
  type: 'object',
  properties: Object.fromEntries(
    Object.entries(inputs).map(([name, type]) => {
      const [item, isList] = [type.replace('[]', ''), type.endsWith('[]')]
      return [name.replace('?', ''), isList ? { type: 'array', items: { type: item } } : { type }]
    }),
  ),
  required: Object.keys(inputs).filter((name) => !name.endsWith('?')),
})
