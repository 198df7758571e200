import { useState } from 'react'
import { useIntl } from 'react-intl'
import type { EngineKind } from '../../../../shared/engine-status/measured-runs.ts'
import { uniqueName } from '../../../../shared/nodes/names.ts'
import type { NodeDef, NodesConfig, ServingNow } from '../../../../shared/protocol/nodes.ts'
import { useCutGuard } from '../../../serving/cut-guard/use-cut-guard.tsx'
import { unmountModel } from '../../../serving/local-engine/engine-client.ts'
import type { NodeCardState } from '../../../serving/nodes/card/node-card-state.ts'
import type { Nodes } from '../../../serving/nodes/card/use-nodes.ts'
import { startsNewChatsNotice } from '../../../serving/nodes/naming.ts'
import { refreshNodeStatus } from '../../../serving/nodes/node-status.ts'
import { ensureNodeServing, refusalsText } from '../../../serving/nodes/nodes-client.ts'
import { saveNodeDefinition } from '../../../serving/nodes/save-node-definition.ts'
import { stopRemoteServing } from '../../../serving/remote/stop-remote-serving.ts'
import { stopSplit } from '../../../serving/split/split-client.ts'
import { withEntry } from '../../../stores/map-store.ts'
import { actionFailureText } from '../action-failure-text.ts'
import type { NodeNotice } from '../card/card-rules.ts'
import { freeNodeId } from '../save-new-node.ts'
import { nodeListMessages as messages } from './messages.ts'

export interface ListNotice extends NodeNotice {
  /** It tells of these states, and goes when the node passes into another. */
  tellsOf?: NodeCardState['state'][]
}

const cutGuardEngineOf: Record<ServingNow['kind'], EngineKind> = {
  single: 'single',
  remoteSingle: 'remote',
  split: 'distributed',
}

const stopByWay: Record<ServingNow['kind'], () => Promise<unknown>> = {
  single: () => unmountModel(),
  remoteSingle: () => stopRemoteServing().routeGone,
  split: () => stopSplit(),
}

/** What the cards ask of the engine, and what came of it for each. The list draws `guardDialog`. */
export function useNodeActions({ store, nodes, servingNode }: Nodes) {
  const intl = useIntl()
  const say = intl.formatMessage
  const { guard, dialog: guardDialog } = useCutGuard()
  const [notices, setNotices] = useState<ReadonlyMap<string, ListNotice>>(new Map())
  const [busyId, setBusyId] = useState<string | null>(null)
  const serving = (store.kind === 'read' && store.residency.serving) || null

  const tell = (id: string, notice?: ListNotice) => setNotices((known) => withEntry(known, id, notice))

  async function act(id: string, action: () => Promise<ListNotice | undefined>) {
    setBusyId(id)
    tell(id)
    tell(id, await action().catch((error): ListNotice => ({ tone: 'err', text: actionFailureText(intl, error) })))
    setBusyId((busy) => (busy === id ? null : busy))
    refreshNodeStatus()
  }

  const startNow = ({ id, name }: NodeDef) =>
    act(id, async () => {
      const answer = await ensureNodeServing(id)
      if (answer.kind === 'ready')
        return { tone: 'ok', text: say(messages.started, { node: name }), tellsOf: ['serving'] }
      return answer.kind === 'wait'
        ? { tone: 'ok', text: answer.reason, tellsOf: ['loading', 'waiting'] }
        : { tone: 'err', text: answer.reason, tellsOf: ['cantRun', 'needsStep'] }
    })

  /** `displaced` names the node that it stops, where the person has not been told so yet. */
  function guardedStart(def: NodeDef, displaced?: string) {
    const node = def.name
    return guard(
      // The last read may have failed, or be older than what answers now.
      serving ? [cutGuardEngineOf[serving.kind]] : Object.values(cutGuardEngineOf),
      say(messages.startAction, { node }),
      () => startNow(def),
      displaced === undefined
        ? undefined
        : {
            title: say(messages.startTitle, { node }),
            message: say(messages.startStops, { names: displaced }),
            cancel: say(messages.keepRunning, { names: displaced }),
          },
    )
  }

  /** A failure is told on the card that was pressed: a copy that was not written has none. */
  const save = (pressedId: string, def: NodeDef, config: NodesConfig) =>
    act(pressedId, async () => {
      const result = await saveNodeDefinition(def, config)
      if (!result.written) return { tone: 'err', text: refusalsText(result) }
      const text = result.startsNewChats ? `${say(messages.saved)} ${startsNewChatsNotice(intl)}` : say(messages.saved)
      if (def.id === pressedId) return { tone: 'ok', text }
      tell(def.id, { tone: 'ok', text })
    })

  return {
    notices,
    busyId,
    guardDialog,
    tell,
    start: (def: NodeDef) => void guardedStart(def, servingNode?.def.name),
    stop({ id, name }: NodeDef) {
      if (!serving) return
      void guard([cutGuardEngineOf[serving.kind]], say(messages.stopAction, { node: name }), () =>
        act(id, async () => void (await stopByWay[serving.kind]())),
      )
    },
    keepLoaded: (def: NodeDef, keepLoaded: boolean, config: NodesConfig) =>
      void save(def.id, { ...def, keepLoaded }, config),
    duplicate(def: NodeDef, config: NodesConfig) {
      const names = nodes.map((node) => node.def.name)
      const name = uniqueName(def.name, names)
      void save(def.id, { ...def, id: freeNodeId(name, config), name, origin: 'user' }, config)
    },
    afterEditor(def: NodeDef, isToStart: boolean, startsNewChats: boolean) {
      tell(def.id, startsNewChats ? { tone: 'ok', text: startsNewChatsNotice(intl) } : undefined)
      if (isToStart) void guardedStart(def)
    },
  }
}
