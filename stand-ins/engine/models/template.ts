type Values = Record<string, unknown>

const TOKEN = /\{%-?\s*(if|for)\s+(.+?)\s*-?%\}\n?([\s\S]*?)\{%-?\s*end\1\s*-?%\}\n?|\{\{\s*([\w.]+)\s*\}\}/g

const valueAt = (values: Values, path: string) =>
  path.split('.').reduce<unknown>((value, name) => (value as Values | undefined)?.[name], values)

/**
 * Fills in a text with {{ values }}, {% if value %} and {% for item in list %}. What is not known stays empty. A block
 * can hold the other kind of block, not one of its own kind.
 */
export const render = (template: string, values: Values): string =>
  template.replace(TOKEN, (_token, kind: string, head: string, inner: string, path: string) => {
    if (path) return String(valueAt(values, path) ?? '')
    const [name = '', list = ''] = head.split(/\s+in\s+/)
    const value = valueAt(values, kind === 'if' ? head : list)
    if (kind === 'if') return value && (!Array.isArray(value) || value.length) ? render(inner, values) : ''
    return Array.isArray(value) ? value.map((item) => render(inner, { ...values, [name]: item })).join('') : ''
  })
