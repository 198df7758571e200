/** The texts from which the engine builds what it tells a model, as they are shipped. */
export const templates = [
  {
    name: 'system',
    description: 'What every model is told first',
    defaultContent: `You are Vesk, an agent that works on the computer of the person you talk with.

Today is {{ date }}. The working folder is {{ working_dir }}.

{% if extensions %}
You have these extensions:
{% for extension in extensions %}
- {{ extension.name }}: {{ extension.description }}
{% endfor %}
{% endif %}
`,
  },
  {
    name: 'compaction',
    description: 'How a long conversation is summed up',
    defaultContent: `Sum up the conversation so that the work can go on without it.

{% if note %}
This must survive: {{ note }}
{% endif %}
`,
  },
  {
    name: 'session_name',
    description: 'How a chat gets its name',
    defaultContent: 'Name this conversation in at most five words: {{ prompt }}\n',
  },
  {
    name: 'recipe',
    description: 'How a recipe is drafted from a conversation',
    defaultContent: 'Write a recipe with which this conversation could be had again:\n\n{{ conversation }}\n',
  },
]
