import { useEffect, useRef, useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { askEngine } from '../../engine/extension-client/ask-engine.ts'
import { answerInTime, LONG_WAIT_MS } from '../../stores/answer-in-time.ts'
import { type HostListing, type Probe, toolHostsOf } from './host-rules.ts'

/** A model's id is typed letter by letter. */
const LIST_AFTER_MS = 500

/** The hosts of a model, and how each did in the last test. Another model or test voids what is still on its way. */
export function useModelHosts(model: string) {
  const [{ listing, listError }, setListed] = useState<{ listing?: HostListing; listError?: string }>({})
  const [probes, setProbes] = useState<ReadonlyMap<string, Probe>>(new Map())
  const generation = useRef(0)

  useEffect(() => {
    const asked = ++generation.current
    setListed({})
    setProbes(new Map())
    if (!model) return
    const timer = setTimeout(async () => {
      const listed = await answerInTime(askEngine('_marlo/unstable/openrouter/hosts/list', { model })).then(
        (answer) => ({ listing: { ...answer, model } }),
        (error) => ({ listError: `OpenRouter's hosts for ${model} could not be listed: ${errorText(error)}` }),
      )
      if (asked === generation.current) setListed(listed)
    }, LIST_AFTER_MS)
    return () => clearTimeout(timer)
  }, [model])

  const testHosts = () => {
    const asked = ++generation.current
    const tags = toolHostsOf(listing).map(({ tag }) => tag)
    setProbes(new Map(tags.map((tag) => [tag, { kind: 'running' }])))
    for (const tag of tags) {
      const take = (probe: Probe) => asked === generation.current && setProbes((all) => new Map(all).set(tag, probe))
      answerInTime(askEngine('_marlo/unstable/openrouter/hosts/probe', { model, tag }), LONG_WAIT_MS).then(
        (result) => take({ kind: 'done', result }),
        (error) => take({ kind: 'failed', error: errorText(error) }),
      )
    }
  }

  return { listing, listError, isListing: !listing && !listError, probes, testHosts }
}
