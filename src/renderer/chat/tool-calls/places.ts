import type { ComponentType } from 'react'
import type { ToolCallCardProps } from './tool-call-card-props.ts'

interface ToolResultView {
  /** Whether it shows what this call has made. */
  takes: (call: ToolCallCardProps) => boolean
  View: ComponentType<ToolCallCardProps>
}

/** Where other rooms show what a tool has made, under its card: pictures, voice takes, apps. */
export const toolResultViews: ToolResultView[] = []
