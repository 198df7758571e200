import { joinCommandLine, splitCommandLine } from './command-line.ts'
import type { ExtensionConfig } from './extension-config.ts'
import { nonEmptyList } from './extension-config.ts'

export interface FormRow {
  key: string
  value: string
  /** The person typed the value. Otherwise it is one that the engine holds, and only a mask here. */
  isEdited: boolean
}

/** What the dialog that adds and edits extensions works on. */
export interface ExtensionFormData {
  name: string
  description: string
  type: 'stdio' | 'streamable_http' | 'sse' | 'builtin'
  /** The whole command line. */
  cmd?: string
  endpoint?: string
  enabled: boolean
  /** Seconds; text while it is being typed. */
  timeout?: number | string
  envVars: FormRow[]
  headers: FormRow[]
  installation_notes?: string
  available_tools?: string[]
}

const MASK = '••••••••'

export const emptyExtensionFormData = (): ExtensionFormData => ({
  name: '',
  description: '',
  type: 'stdio',
  cmd: '',
  endpoint: '',
  enabled: true,
  timeout: 300,
  envVars: [],
  headers: [],
})

export function extensionConfigToFormData(config: ExtensionConfig & { enabled?: boolean }): ExtensionFormData {
  const { type, name, description, enabled = true, installation_notes } = config
  const available_tools = nonEmptyList(config.available_tools)
  const timeout = 'timeout' in config ? config.timeout : undefined
  const hasEnvironment = type === 'stdio' || type === 'streamable_http'
  return {
    name: name ?? '',
    description: description ?? '',
    type: type === 'frontend' || type === 'inline_python' || type === 'platform' ? 'stdio' : type,
    cmd: type === 'stdio' ? joinCommandLine(config.cmd, config.args) : undefined,
    endpoint: type === 'streamable_http' || type === 'sse' ? config.uri : undefined,
    enabled,
    timeout: timeout ?? undefined,
    envVars: hasEnvironment
      ? [
          ...Object.entries(config.envs ?? {}).map(([key, value]) => ({ key, value, isEdited: true })),
          ...(config.env_keys ?? []).map((key) => ({ key, value: MASK, isEdited: false })),
        ]
      : [],
    headers:
      type === 'streamable_http'
        ? Object.entries(config.headers ?? {}).map(([key, value]) => ({ key, value, isEdited: false }))
        : [],
    installation_notes,
    ...(available_tools && { available_tools }),
  }
}

/** Names the variables only: their values have been stored as secrets by then. */
export function formDataToExtensionConfig(form: ExtensionFormData): ExtensionConfig {
  const { type, name, description, cmd = '', endpoint = '', installation_notes } = form
  const timeout = Number(form.timeout) || undefined
  const available_tools = nonEmptyList(form.available_tools)
  const common = { name, description, timeout, available_tools, ...(installation_notes && { installation_notes }) }
  const env_keys = [...new Set(form.envVars.map(({ key }) => key).filter(Boolean))]
  if (type === 'stdio') return { type, ...common, ...splitCommandLine(cmd), env_keys }
  if (type === 'builtin') return { type, ...common }
  const headers = Object.fromEntries(form.headers.filter(({ key }) => key).map(({ key, value }) => [key, value]))
  return type === 'sse' ? { type, ...common, uri: endpoint } : { type, ...common, uri: endpoint, headers, env_keys }
}

/** Part of the id of the extension's element on a page. */
export const extensionElementSlug = (name: string) =>
  name
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '-')
    .replace(/^-|-$/g, '')
