/** The programs with which builds are run and scored. */
export interface BenchmarkToolsState {
  state: 'unsupported' | 'missing' | 'invalid' | 'ready'
  downloadBytes: number
  error?: string
}

export interface ToolsInstallProgress {
  phase: 'downloading' | 'extracting' | 'verifying'
  receivedBytes: number
  totalBytes: number
}

/** What a Vivod build needs beside the tools. */
export interface ForgeKitStatus {
  state: 'ready' | 'missing' | 'error' | 'needs-tools'
  missing?: string[]
  kitLockSha256?: string
  callBudget?: number
  reasoningEffort?: string | null
  error?: string
}
