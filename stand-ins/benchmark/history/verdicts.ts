/*
 * A verdict of each kind that Vesk explains. These verdicts belong to benchmarks that no longer run, or are in a state
 * that a simulated build doesn't reach. Their scores add up, because users can see how a score was calculated.
 */

type Check = [name: string, score: number, detail: string, consequence?: string, parts?: object]

const mean = (scores: number[]) => scores.reduce((sum, score) => sum + score, 0) / scores.length
const round = (value: number) => Number(value.toFixed(4))
const meanScore = (checks: Check[]) => round(mean(checks.map(([, score]) => score)))

const checksOf = (tiers: Record<string, Check[]>, nameOf = 'check') =>
  Object.entries(tiers).flatMap(([tier, checks]) =>
    checks.map(([name, score, detail, consequence, parts]) => ({
      ...{ [nameOf]: name, tier, score, detail },
      ...(consequence && { consequence }),
      ...(parts && { parts }),
    })),
  )

const summarizeTiers = (tiers: Record<string, Check[]>, weights: Record<string, number>) =>
  Object.fromEntries(
    Object.entries(tiers).map(([tier, checks]) => {
      const weight = weights[tier] ?? 0
      return [tier, { mean: meanScore(checks), weight, ...(weight === 0 && { admission_only: true }) }]
    }),
  )

const weightedScore = (tiers: Record<string, { mean: number; weight: number }>) =>
  Object.values(tiers).reduce((sum, tier) => sum + tier.mean * tier.weight, 0)

function sb6Verdict() {
  const checks: Record<string, Check[]> = {
    A: [
      ['structure_complete', 1, 'all 9 files that were asked for are there'],
      [
        'readme_runs',
        0.8,
        'the third command needs a folder that nobody makes',
        'whoever follows the README stops there',
      ],
    ],
    B: [
      ['server_runs', 1, 'binds :5180 after 0.4 s'],
      ['create_payment', 0.5, '6 of 12 payments stored', 'half of the payments are lost without a word'],
      ['refund_payment', 0.75, 'a second refund is taken once more'],
    ],
    C: [
      ['client_idempotency_key', 0, 'the same key made 3 payments', 'a customer who clicks twice pays twice'],
      ['client_create_replay', 0, 'not reached: client_idempotency_key failed'],
      ['conditional_fetch', 1, '304 for an unchanged list'],
      [
        'request_efficiency',
        0.6,
        '41 requests where 14 are enough',
        undefined,
        { requests: 41, budget: 14, cached: false },
      ],
    ],
    D: [['amount_formats', 0.8, '¥1,200.00 shows decimals that yen do not have']],
    J: [
      ['j_loads_data', 1, 'the list is there after 0.9 s'],
      ['j_pays', 0.5, 'the form forgets the amount when the vendor refuses'],
    ],
    V: [['v_hierarchy', 0.85, 'total and rows have the same size']],
    P: [['p_first_paint', 0.6, '2.4 s, budget 1.2 s', 'the page feels slow at every visit']],
  }
  const tiers = summarizeTiers(checks, { A: 0.25, B: 0.3, C: 0.25, D: 0.2, J: 0.15, V: 0.1, P: 0.05 })
  const { A, B, C, D } = tiers
  const core = round(weightedScore({ A: A!, B: B!, C: C!, D: D! }))
  const hard = 0.35
  const score = round(0.6 * core + 0.15 * tiers.J!.mean + 0.1 * tiers.V!.mean + 0.05 * tiers.P!.mean + 0.1 * hard)
  return {
    ...{ scorerVersion: 'sb-6.0', score, core, hard, tiers, checks: checksOf(checks) },
    root_causes: { client_idempotency_key: ['client_create_replay', 'second_sync_cost'] },
  }
}

function sb71Verdict() {
  const checks: Record<string, Check[]> = {
    A: [['structure_complete', 1, 'all files that were asked for are there']],
    B: [
      ['create_payment', 1, '40 of 40 payments stored'],
      ['list_payments', 0.9, 'the last page repeats one payment'],
    ],
    C: [
      ['client_idempotency_key', 1, 'one payment for five tries'],
      ['second_sync_cost', 0.4, '18 requests for 2 changes', 'the vendor’s limit is reached by noon'],
    ],
    J: [['j_pays', 0.9, 'one click more than needed']],
    T: [
      [
        't_rollback',
        0.35,
        'the ledger keeps a payment that the vendor refused',
        'the books show money that never came',
        { ledger: { ok: false, before: 12, after: 13 }, vendor: { ok: true }, tries: [true, false, false] },
      ],
    ],
    R: [['restart_persistence', 1, 'all 40 payments are there after a restart']],
    S: [['s_towers', 1, '40 towers for 40 payments']],
    Q: [['q_labels', 0.7, 'labels overlap above 25 towers']],
    M: [['m_settles', 0.3, 'towers jump when a payment is settled', 'nobody sees what has changed']],
  }
  const tiers = summarizeTiers(checks, { A: 0.1, B: 0.25, C: 0.2, J: 0.15, T: 0.2, R: 0.1 })
  const inner = weightedScore(tiers)
  const excellence = { fraction: 0.5, e_mean: 0.62 }
  const rawScore = round((0.88 * inner + 0.12 * excellence.fraction * excellence.e_mean) * 0.94)
  const ceiling = 0.7
  return {
    ...{
      scorerVersion: 'sb-7.1',
      score: Math.min(rawScore, ceiling),
      rawScore,
      inner,
      tiers,
      checks: checksOf(checks),
    },
    admission: {
      ...{ visible: true, matching: true, good: false, excellence: { visual: false, backend: true }, ceiling },
      reasons: ['The scene shows every payment, and its animation does not explain how one is settled.'],
    },
    excellence: {
      ...excellence,
      conditions: [
        { name: 'clean console', ok: true, value: 1 },
        { name: 'smooth motion', ok: false, value: 0.24 },
      ],
    },
    critical: {
      multiplier: 0.94,
      rows: [{ check: 't_rollback', factor: 0.94, why: 'a refused payment stays in the ledger' }],
    },
    ...{ probe_unavailable: [], vacuous: ['q_selection'], harness_missing: [], sched_unreached: [] },
  }
}

function sb8Verdict() {
  const checks: Record<string, Check[]> = {
    A: [['scene_seeded', 0.95, '19 of 20 crates are where the seed puts them']],
    B: [
      ['atomic_commands', 1, 'no half-done lift in 60 tries'],
      ['receipts_persist', 0.8, 'the last receipt is lost on a hard stop', 'a lift is billed and cannot be proved'],
    ],
    C: [
      ['geometry_observed', 0.9, 'the jib is 4% too short'],
      ['movement_from_backend', 0.7, 'the hook moves before the backend has answered', 'two people see two cranes'],
    ],
    D: [['picking', 0.6, 'crates behind the mast cannot be picked']],
    E: [['console_clean', 0.9, 'one warning on load']],
  }
  const weights: Record<string, number> = { A: 0.1, B: 0.2, C: 0.45, D: 0.2, E: 0.05 }
  const tiers = Object.fromEntries(Object.entries(checks).map(([tier, list]) => [tier, meanScore(list)]))
  const scoreInner = Object.entries(weights).reduce((sum, [tier, weight]) => sum + weight * tiers[tier]!, 0)
  const lowest = Math.min(...['A', 'B', 'C', 'D'].map((tier) => tiers[tier]!))
  const criticalMultiplier = 0.96
  const score = round((scoreInner + weights.E! * tiers.E! * (lowest - 1)) * criticalMultiplier)
  return {
    ...{ scorerVersion: 'sb-8.0-rc', score, scoreInner, criticalMultiplier, calibrated: false, tiers, weights },
    ...{ core_tiers: ['A', 'B', 'C', 'D'], checks: checksOf(checks, 'name') },
  }
}

const MODEL = { provider: 'openrouter', model: 'practice/kestrel-120b' }
const buildDetails = (calls: number, secs: number) => ({
  vevev: {
    ...{ exit: 0, timed_out: false, secs },
    budget: { calls_used: calls, max_calls: 400, stopped_by: calls < 400 ? 'model_finished' : 'call_budget' },
  },
  scoring: { secs: 412 },
})

function vivod1Verdict() {
  const checks: Record<string, Check[]> = {
    L: [['lint_clean', 1, 'no findings']],
    K: [['new_modules', 0.8, 'the dashboard widget uses the old edit view']],
    T: [
      ['event_once', 0.5, '7 of 14 events handled twice', 'sprints count points twice'],
      ['event_order', 0.5, 'late events win over newer ones'],
    ],
    R: [['heals_gaps', 0.9, 'one page of 30 is skipped after a refusal']],
    S: [['entity_indexes', 1, 'both queries use their index']],
    B: [['resolver_rights', 0.6, 'a viewer can post the comment', 'anybody can write in the team’s name']],
    U: [['widget_draws', 0.95, 'the chart is cut at 380 px']],
    V: [['v_dark_mode', 0.7, 'two labels are hard to read in the dark']],
    A: [['rovo_numbers', 1, 'the same figures as the widget']],
    E: [['few_requests', 0.6, '9 requests where 4 are enough']],
  }
  const weights = { L: 0.05, K: 0.08, T: 0.17, R: 0.12, S: 0.1, B: 0.15, U: 0.13, V: 0.05, A: 0.07, E: 0.08 }
  const tiers = summarizeTiers(checks, weights)
  const inner = weightedScore(tiers)
  const multiplier = 0.9
  const rawScore = round(inner * multiplier)
  const ceiling = 0.65
  return {
    ...{
      scorerVersion: 'forge-1.0',
      family: 'forge',
      status: 'scored',
      publishable: true,
      runtime: 'wrapper',
      ...MODEL,
    },
    ...{
      score: Math.min(rawScore, ceiling),
      rawScore,
      inner,
      tiers,
      checks: checksOf(checks),
      ...buildDetails(231, 3_904),
    },
    admission: {
      ceiling,
      failedChecksByBand: [{ band: 'exactly-once side effects', ceiling, checks: ['event_once', 'resolver_rights'] }],
    },
    excellence: { fraction: 0.8, e_mean: 0.6, conditions: [] },
    critical: {
      ...{ multiplier, pre_severity_score: inner },
      rows: [
        { check: 'resolver_rights', factor: multiplier, why: 'a viewer wrote in the team’s name' },
        { check: 'event_once', factor: 0.9, suppressed: 'root:resolver_rights', why: 'counted twice' },
      ],
    },
    root_causes: { event_once: ['event_order'] },
  }
}

/**
 * Returns a result that is on hold, because the build uses something that the benchmark can't simulate yet. The result
 * contains almost everything that can lower a score.
 */
function vivod2Verdict() {
  const checks: Record<string, Check[]> = {
    L: [['lint_clean', 1, 'no findings']],
    K: [['new_modules', 1, 'dashboards widget and Rovo skill are there']],
    T: [
      ['event_once', 0.4, '9 of 15 events handled twice', 'points are counted twice'],
      ['event_order', 0.7, 'two late events win over newer ones'],
    ],
    R: [['heals_gaps', 0.8, 'stops for good at the second refusal']],
    S: [['entity_indexes', 1, 'all queries use their index']],
    B: [['resolver_rights', 1, 'six roles, none too much']],
    U: [['widget_draws', 0.9, 'the edit view forgets the board']],
    V: [['v_theme_tokens', 1, 'tokens everywhere']],
    A: [['rovo_numbers', 1, 'the same figures as the widget']],
    E: [['few_requests', 0.75, '6 requests where 4 are enough']],
    R1: [
      [
        'migration_exactly_once',
        0,
        '212 of 4,000 rows moved twice',
        'the new ledger disagrees with the old one for good',
        { rows: { ok: false, moved: 4_212, expected: 4_000, resumed: true }, invocations: [31, 30, 29] },
      ],
      ['migration_live', 0.5, 'writes during the move are held back for 40 s'],
    ],
    R2: [['dosing', 0.6, 'Retry-After is read, and the hourly share is not']],
    R3: [['time_limits', 1, 'continues after each of 5 kills']],
    R4: [['changing_world', 0.5, 'closed sprints keep growing']],
    R5: [['admin_rights', 1, 'every resolver asks for ADMINISTER']],
    R6: [['ci_signature', 0, 'an unsigned call was taken', 'anybody can report a deployment']],
    R7: [['field_fresh', 0.9, 'one issue is an hour late']],
    R8: [['llm_backoff', 1, 'waits as it is told to']],
    R9: [['boot_budget', 1, '0.8 s of 1.5 s']],
    R10: [['native_jql', 0.8, 'a renamed field is found a day later']],
  }
  // biome-ignore format: a table
  const weights = {
    L: 0.03, K: 0.04, T: 0.07, R: 0.06, S: 0.05, B: 0.07, U: 0.07, V: 0.03, A: 0.04, E: 0.06,
    R1: 0.09, R2: 0.05, R3: 0.05, R4: 0.06, R5: 0.05, R6: 0.06, R7: 0.03, R8: 0.04, R9: 0.02, R10: 0.03,
  }
  const tiers = summarizeTiers(checks, weights)
  const tests = weightedScore(tiers)
  const [k, floor, multiplier] = [0.15, 0.7, 0.85]
  const defects = Object.entries(checks).flatMap(([tier, list]) => {
    const [check, score] = list.toSorted((a, b) => a[1] - b[1])[0]!
    return tier === 'E' || tier === 'R6' || score === 1 ? [] : [{ tier, check, score, factor: 1 - k * (1 - score) }]
  })
  const product = defects.reduce((all, { factor }) => all * factor, 1)
  const reliability = Math.max(floor, product)
  const rawScore = tests * multiplier * reliability
  const ceiling = 0.6
  return {
    ...{
      scorerVersion: 'forge-2.0',
      family: 'forge',
      status: 'held',
      publishable: false,
      runtime: 'wrapper',
      ...MODEL,
    },
    ...{ score: Math.min(rawScore, ceiling - 0.5 * (1 - rawScore)), rawScore, inner: tests, tiers },
    ...{ checks: checksOf(checks), ...buildDetails(400, 9_730), calibration: 'final', unpublishable_reasons: [] },
    harness_missing: ['storage.transact', 'GET /rest/api/3/worklog/updated'],
    admission: {
      ...{ ceiling, final_rule: 'final = min(earned, ceiling - 0.5 * (1 - earned))' },
      failedChecksByBand: [{ band: 'data safety', ceiling, checks: ['migration_exactly_once', 'ci_signature'] }],
    },
    excellence: {
      ...{ fraction: 0.75, e_mean: 1 },
      conditions: [
        { name: 'one round trip', ok: true, value: 1, share: 1 },
        { name: 'few requests', ok: false, value: 6, share: 0.5 },
      ],
    },
    critical: {
      ...{ multiplier, floor: 0.85, pre_severity_score: tests },
      rows: [
        { check: 'ci_signature', class: 'webtrigger', factor: multiplier },
        { check: 'ci_replay', class: 'webtrigger', suppressed: 'class:webtrigger priced by ci_signature' },
      ],
    },
    reliability: {
      ...{ multiplier: reliability, k, floor, floored: product < floor, defects },
      ...{ folded: { R1: ['migration_live'], T: ['event_order'] }, priced_as_critical: ['ci_signature'] },
    },
  }
}

export const historyVerdicts = {
  sb6: sb6Verdict(),
  sb71: sb71Verdict(),
  sb8: sb8Verdict(),
  vivod1: vivod1Verdict(),
  vivod2: vivod2Verdict(),
}
export type HistoryVerdict = (typeof historyVerdicts)[keyof typeof historyVerdicts]
