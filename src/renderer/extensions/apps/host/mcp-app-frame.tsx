import type { AppBridge, McpUiHostContext } from '@modelcontextprotocol/ext-apps/app-bridge'
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { type AppListeners, connectApp, loadProxy } from './connect-app.ts'
import { withEscapeRelay } from './escape-relay.ts'
import type { Sandbox } from './load-state.ts'

/** Those of the proxy. The app's own frame, inside it, gets no origin. */
const SANDBOX_PERMISSIONS = 'allow-scripts allow-same-origin allow-forms'

/**
 * What somebody types elsewhere would count as presses in an app that took the keyboard. So it may take it only within
 * the five seconds after a press in it; what has it anyway may move it in its own page. In a window of its own an app
 * takes it from nobody.
 */
const policy = (isAlone: boolean) => `focus-without-user-activation ${isAlone ? '*' : "'none'"}`

/** The call that an app belongs to. Each part is told again when it is replaced. */
export interface AppCall {
  toolInput?: { arguments: Record<string, unknown> }
  toolInputPartial?: { arguments: Record<string, unknown> }
  toolResult?: Parameters<AppBridge['sendToolResult']>[0]
  toolCancelled?: boolean
}

interface McpAppFrameProps extends AppCall, AppListeners {
  title: string
  /** In a window of its own. */
  isAlone: boolean
  html: string
  sandbox: Sandbox
  hostContext: McpUiHostContext
  onError: (error: unknown) => void
}

/** An app in its sandbox. It must stay where it is in the document: a frame that is moved starts again. */
export function McpAppFrame(props: McpAppFrameProps) {
  const { title, html, sandbox, hostContext, toolInput, toolInputPartial, toolResult, toolCancelled } = props
  const frame = useRef<HTMLIFrameElement>(null)
  const [bridge, setBridge] = useState<AppBridge>()
  /** Replaced each time that the app has started, since it then knows nothing of its call. */
  const [app, setApp] = useState<{ bridge: AppBridge }>()
  const latest = useRef(props)
  useLayoutEffect(() => {
    latest.current = props
  })
  const tell = useEffectEvent((sent: Promise<void> | undefined) => void sent?.catch(props.onError))

  useEffect(() => {
    const element = frame.current!
    const ending = new AbortController()
    const start = async () => {
      await loadProxy(element, sandbox.url, ending.signal)
      const listeners = {
        onIntroduction: (introduction) => latest.current.onIntroduction(introduction),
        onRequest: (request) => latest.current.onRequest(request),
        onModeRequest: (mode) => latest.current.onModeRequest(mode),
        onHeight: (height) => latest.current.onHeight(height),
        onEscape: () => latest.current.onEscape(),
        onInitialized: () => setApp({ bridge: connected }),
      } satisfies Parameters<typeof connectApp>[2]
      const { hostContext } = latest.current
      const connected: AppBridge = await connectApp(element.contentWindow!, hostContext, listeners, ending.signal)
      if (ending.signal.aborted) return connected.close()
      ending.signal.addEventListener('abort', () => void connected.close())
      setBridge(connected)
    }
    start().catch((error) => ending.signal.aborted || latest.current.onError(error))
    return () => {
      ending.abort()
      setBridge(undefined)
      setApp(undefined)
    }
  }, [sandbox.url])

  useEffect(
    () => tell(bridge?.sendSandboxResourceReady({ html: withEscapeRelay(html), csp: sandbox.csp ?? undefined })),
    [bridge, html, sandbox],
  )
  useEffect(() => app?.bridge.setHostContext(hostContext), [app, hostContext])
  useEffect(() => tell(toolInputPartial && app?.bridge.sendToolInputPartial(toolInputPartial)), [app, toolInputPartial])
  useEffect(() => tell(toolInput && app?.bridge.sendToolInput(toolInput)), [app, toolInput])
  useEffect(() => tell(toolResult && app?.bridge.sendToolResult(toolResult)), [app, toolResult])
  useEffect(() => tell(toolCancelled ? app?.bridge.sendToolCancelled({}) : undefined), [app, toolCancelled])

  return (
    <iframe
      ref={frame}
      title={title}
      sandbox={SANDBOX_PERMISSIONS}
      allow={policy(props.isAlone)}
      referrerPolicy="no-referrer"
      className="block size-full"
    />
  )
}
