// @vitest-environment happy-dom
import { cleanup, render, screen, within } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { foldRunPhaseSpans } from '../phases/fold-run-phase-spans.ts'
import { FormationRibbon } from './formation-ribbon.tsx'

afterEach(cleanup)

const at = (minute: number) => new Date(Date.UTC(2026, 4, 1, 10, minute)).toISOString()

it('shows a paused run at its current step, with its nodes', () => {
  const { phase, observed, spans } = foldRunPhaseSpans([
    { event: 'phase', phase: 'open', ts: at(0) },
    { event: 'phase', phase: 'synthesis', ts: at(2) },
    { event: 'plan_loaded', ts: at(3) },
  ])
  const nodes = ['studio-1', 'b', 'c', 'd', 'e', 'f', 'g-7'].map((device, index) => ({ device, working: index === 0 }))
  render(<FormationRibbon phase={phase} nodes={nodes} evidence={observed} spans={spans} now={Date.parse(at(9))} held />)
  const steps = within(screen.getByRole('list', { name: 'Run phases' })).getAllByRole('listitem')
  expect(steps.map(({ textContent, dataset }) => `${dataset.state} ${textContent}`)).toEqual([
    'complete Open2m',
    'skipped Research — skipped',
    'complete Synthesize1m',
    'active Build — held6m',
    'upcoming Integrate',
    'upcoming Repair',
    'upcoming Done',
  ])
  const marks = within(steps[3]!).getAllByTestId('formation-node')
  expect([marks[0], marks[6]].map((mark) => mark?.getAttribute('aria-label'))).toEqual([
    'Node A, studio, working',
    'Node G, g, idle',
  ])
  // From the seventh node on, the colors repeat.
  expect(marks[6]?.className).toContain('text-qv-node-1')
})
