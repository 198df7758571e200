import { defineMessages } from '../../../../i18n/define-messages.ts'

export const leverLabels = defineMessages({
  wakes_per_hour: { id: 'supervisor.lever.wakes_per_hour.label', defaultMessage: 'Wake-ups per hour' },
  stall_no_output_min: {
    id: 'supervisor.lever.stall_no_output_min.label',
    defaultMessage: 'Call it stalled after (minutes of silence)',
  },
  unrecorded_diff_s: {
    id: 'supervisor.lever.unrecorded_diff_s.label',
    defaultMessage: 'Look for unrecorded file changes every (seconds)',
  },
  wait_max_min: { id: 'supervisor.lever.wait_max_min.label', defaultMessage: 'Longest wait after a refusal (minutes)' },
  wake_flip_window_s: {
    id: 'supervisor.lever.wake_flip_window_s.label',
    defaultMessage: 'Quiet time after a waiting wake (seconds)',
  },
  wake_backoff_base_s: {
    id: 'supervisor.lever.wake_backoff_base_s.label',
    defaultMessage: 'First wait before a repeated trip wakes again (seconds)',
  },
  wake_backoff_cap_s: {
    id: 'supervisor.lever.wake_backoff_cap_s.label',
    defaultMessage: 'Longest wait between repeated trip wakes (seconds)',
  },
  heartbeat_min: { id: 'supervisor.lever.heartbeat_min.label', defaultMessage: 'Keep-warm line every (minutes)' },
  policy_denied_wake_repeats: {
    id: 'supervisor.lever.policy_denied_wake_repeats.label',
    defaultMessage: 'Refusals before a wake-up',
  },
  wake_kinds: { id: 'supervisor.lever.wake_kinds.label', defaultMessage: 'Events that may wake the Dovuziva' },
  presence_timeout_s: {
    id: 'supervisor.lever.presence_timeout_s.label',
    defaultMessage: 'Dovuziva counts as gone after (seconds)',
  },
  presence_followers_max: {
    id: 'supervisor.lever.presence_followers_max.label',
    defaultMessage: 'Dovuziva connections kept at once',
  },
  presence_reviewing_s: {
    id: 'supervisor.lever.presence_reviewing_s.label',
    defaultMessage: 'Show Reviewing after a wake for (seconds)',
  },
  presence_ui_poll_s: {
    id: 'supervisor.lever.presence_ui_poll_s.label',
    defaultMessage: 'Read the Dovuziva status every (seconds)',
  },
  wake_states: { id: 'supervisor.lever.wake_states.label', defaultMessage: 'Job states that wake the Dovuziva' },
  auto_nudges: { id: 'supervisor.lever.auto_nudges.label', defaultMessage: 'Automatic nudges' },
  after_failed_nudges: {
    id: 'supervisor.lever.after_failed_nudges.label',
    defaultMessage: 'Failed nudges before a take-over',
  },
  after_failed_gate_rounds: {
    id: 'supervisor.lever.after_failed_gate_rounds.label',
    defaultMessage: 'Failed gate rounds before a take-over',
  },
  takeover_lease_min: { id: 'supervisor.lever.takeover_lease_min.label', defaultMessage: 'Take-over length (minutes)' },
  takeover_evidence_proofs: {
    id: 'supervisor.lever.takeover_evidence_proofs.label',
    defaultMessage: 'Failing proofs a take-over carries as evidence',
  },
  independent_check_over_min: {
    id: 'supervisor.lever.independent_check_over_min.label',
    defaultMessage: 'Independent check for jobs longer than (minutes)',
  },
  long_job_cause_over_min: {
    id: 'supervisor.lever.long_job_cause_over_min.label',
    defaultMessage: 'Reason and vigil for jobs longer than (minutes)',
  },
  long_job_why_min_chars: {
    id: 'supervisor.lever.long_job_why_min_chars.label',
    defaultMessage: 'Shortest reason for a long job (characters)',
  },
  barrier_off: { id: 'supervisor.lever.barrier_off.label', defaultMessage: 'Allow running without the barrier' },
  barrier_allow_ssh: { id: 'supervisor.lever.barrier_allow_ssh.label', defaultMessage: 'Allow SSH inside the barrier' },
  barrier_allow_appleevents: {
    id: 'supervisor.lever.barrier_allow_appleevents.label',
    defaultMessage: 'Allow AppleEvents inside the barrier',
  },
  barrier_write_extra: { id: 'supervisor.lever.barrier_write_extra.label', defaultMessage: 'Extra writable paths' },
  barrier_deny_ports: { id: 'supervisor.lever.barrier_deny_ports.label', defaultMessage: 'Blocked ports' },
  bound_tools: { id: 'supervisor.lever.bound_tools.label', defaultMessage: 'Tools allowed in bound sessions' },
  barrier_deny_mach: { id: 'supervisor.lever.barrier_deny_mach.label', defaultMessage: 'Blocked system services' },
  barrier_control_dirs: {
    id: 'supervisor.lever.barrier_control_dirs.label',
    defaultMessage: 'Blocked control folders',
  },
  barrier_git_frozen: { id: 'supervisor.lever.barrier_git_frozen.label', defaultMessage: 'Protected .git entries' },
  barrier_temp_roots: { id: 'supervisor.lever.barrier_temp_roots.label', defaultMessage: 'Writable temp folders' },
  barrier_socket_allow: { id: 'supervisor.lever.barrier_socket_allow.label', defaultMessage: 'Allowed sockets' },
  barrier_look_timeout_secs: {
    id: 'supervisor.lever.barrier_look_timeout_secs.label',
    defaultMessage: 'Time limit for the port check (seconds)',
  },
  bound_denied_providers: {
    id: 'supervisor.lever.bound_denied_providers.label',
    defaultMessage: 'Providers refused in bound sessions',
  },
  conf_book_tools: {
    id: 'supervisor.lever.conf_book_tools.label',
    defaultMessage: 'Tools that do not affect confidence',
  },
  conf_exit_text: { id: 'supervisor.lever.conf_exit_text.label', defaultMessage: 'Text that marks a tool as failed' },
  confidence_floor_outward: {
    id: 'supervisor.lever.confidence_floor_outward.label',
    defaultMessage: 'Confidence needed for outward steps',
  },
  rule_overlap_threshold: {
    id: 'supervisor.lever.rule_overlap_threshold.label',
    defaultMessage: 'Overlap that marks a rule as a near-duplicate',
  },
  memory_verbs: { id: 'supervisor.lever.memory_verbs.label', defaultMessage: 'Memory tools held as proposals' },
  recall_in_bound: { id: 'supervisor.lever.recall_in_bound.label', defaultMessage: 'Keep recall on in bound sessions' },
  rided_interval_s: {
    id: 'supervisor.lever.rided_interval_s.label',
    defaultMessage: 'Time between vigil checks (seconds)',
  },
  rided_poll_s: {
    id: 'supervisor.lever.rided_poll_s.label',
    defaultMessage: 'Look for due vigil checks every (seconds)',
  },
  work_window_s: {
    id: 'supervisor.lever.work_window_s.label',
    defaultMessage: 'Count a job as working if it did work within (seconds)',
  },
  work_cpu_ms_per_s: {
    id: 'supervisor.lever.work_cpu_ms_per_s.label',
    defaultMessage: 'Tool CPU that counts as work (ms per second)',
  },
  work_io_bytes_per_s: {
    id: 'supervisor.lever.work_io_bytes_per_s.label',
    defaultMessage: 'Tool disk IO that counts as work (bytes per second)',
  },
  work_model_grace_s: {
    id: 'supervisor.lever.work_model_grace_s.label',
    defaultMessage: 'Extra wait for a model call with no token yet (seconds)',
  },
  state_mismatch_min: {
    id: 'supervisor.lever.state_mismatch_min.label',
    defaultMessage: 'Wake the Dovuziva when a running job is idle for (minutes)',
  },
  state_mismatch_shell_margin_s: {
    id: 'supervisor.lever.state_mismatch_shell_margin_s.label',
    defaultMessage: 'Margin under the shell timeout for the idle wake (seconds)',
  },
  rided_stuck_tool_min: {
    id: 'supervisor.lever.rided_stuck_tool_min.label',
    defaultMessage: 'Call a tool stuck after (minutes)',
  },
  rided_error_loop_n: {
    id: 'supervisor.lever.rided_error_loop_n.label',
    defaultMessage: 'Failures that count as an error loop',
  },
  rided_error_loop_window: {
    id: 'supervisor.lever.rided_error_loop_window.label',
    defaultMessage: 'Results checked for an error loop',
  },
  rided_repeat_n: { id: 'supervisor.lever.rided_repeat_n.label', defaultMessage: 'Repeats that count as looping' },
  rided_repeat_window: {
    id: 'supervisor.lever.rided_repeat_window.label',
    defaultMessage: 'Calls checked for repeats',
  },
  rided_no_progress_min: {
    id: 'supervisor.lever.rided_no_progress_min.label',
    defaultMessage: 'Minutes busy with no progress',
  },
  rided_no_progress_tools: {
    id: 'supervisor.lever.rided_no_progress_tools.label',
    defaultMessage: 'Calls before no progress counts',
  },
  rided_repeat_fail_n: {
    id: 'supervisor.lever.rided_repeat_fail_n.label',
    defaultMessage: 'Same check failures in a row',
  },
  rided_unheard_grace_min: {
    id: 'supervisor.lever.rided_unheard_grace_min.label',
    defaultMessage: 'Grace after a job ends unnoticed (minutes)',
  },
  rided_log_tail_lines: {
    id: 'supervisor.lever.rided_log_tail_lines.label',
    defaultMessage: 'Log lines read per check',
  },
  rided_read_chars: { id: 'supervisor.lever.rided_read_chars.label', defaultMessage: 'Characters kept from each read' },
  rided_read_timeout_s: {
    id: 'supervisor.lever.rided_read_timeout_s.label',
    defaultMessage: 'Time limit for one read (seconds)',
  },
  rided_node_jobs: {
    id: 'supervisor.lever.rided_node_jobs.label',
    defaultMessage: "Program that reads a job's status",
  },
  first_token_factor: {
    id: 'supervisor.lever.first_token_factor.label',
    defaultMessage: 'First-reply deadline multiplier',
  },
  first_token_slack_s: {
    id: 'supervisor.lever.first_token_slack_s.label',
    defaultMessage: 'Extra time for the first reply (seconds)',
  },
  first_token_unmeasured_s: {
    id: 'supervisor.lever.first_token_unmeasured_s.label',
    defaultMessage: 'First-reply deadline without a speed measurement (seconds)',
  },
  context_prefill_budget_s: {
    id: 'supervisor.lever.context_prefill_budget_s.label',
    defaultMessage: "Longest a local model may take to read a job's context (seconds)",
  },
  context_prefill_derate: {
    id: 'supervisor.lever.context_prefill_derate.label',
    defaultMessage: 'Share of the measured read speed the context ceiling counts on',
  },
  context_unmeasured_ceiling: {
    id: 'supervisor.lever.context_unmeasured_ceiling.label',
    defaultMessage: 'Context ceiling for a local model with no measured read speed (tokens)',
  },
  context_turn_warn_s: {
    id: 'supervisor.lever.context_turn_warn_s.label',
    defaultMessage: "Show a context warning when a job session's turn takes longer than (seconds)",
  },
  model_retries: { id: 'supervisor.lever.model_retries.label', defaultMessage: 'Retries after a model error' },
  model_backoff_s: {
    id: 'supervisor.lever.model_backoff_s.label',
    defaultMessage: 'Pause between model retries (seconds)',
  },
  check_fresh_rounds: {
    id: 'supervisor.lever.check_fresh_rounds.label',
    defaultMessage: 'Check rounds while files keep changing',
  },
  check_runs_all_after_fail: {
    id: 'supervisor.lever.check_runs_all_after_fail.label',
    defaultMessage: 'Keep checking after a required check fails',
  },
  validator_path: { id: 'supervisor.lever.validator_path.label', defaultMessage: 'Validator PATH' },
  validator_output_tail_bytes: {
    id: 'supervisor.lever.validator_output_tail_bytes.label',
    defaultMessage: 'Validator output kept (bytes)',
  },
  validator_timeout_s: {
    id: 'supervisor.lever.validator_timeout_s.label',
    defaultMessage: 'Validator time limit (seconds)',
  },
  tree_digest_skip: {
    id: 'supervisor.lever.tree_digest_skip.label',
    defaultMessage: 'Names the change counter ignores',
  },
  wait_clean_probes: {
    id: 'supervisor.lever.wait_clean_probes.label',
    defaultMessage: 'Clean room readings before a waiting job starts',
  },
  wait_probe_s: {
    id: 'supervisor.lever.wait_probe_s.label',
    defaultMessage: 'Check room for a waiting job every (seconds)',
  },
  lock_max_s: {
    id: 'supervisor.lever.lock_max_s.label',
    defaultMessage: 'Longest life of a lock with no end time (seconds)',
  },
  lock_grace_s: {
    id: 'supervisor.lever.lock_grace_s.label',
    defaultMessage: 'Lock grace after its end time (seconds)',
  },
  lock_pid_start_slack_s: {
    id: 'supervisor.lever.lock_pid_start_slack_s.label',
    defaultMessage: 'Allowed process start-time difference (seconds)',
  },
  lock_pending_s: {
    id: 'supervisor.lever.lock_pending_s.label',
    defaultMessage: "Keep a starting job's lock after its launcher dies (seconds)",
  },
  lock_flock_wait_s: {
    id: 'supervisor.lever.lock_flock_wait_s.label',
    defaultMessage: "Wait for the Mac's lock file (seconds)",
  },
  lock_keeper_tick_s: {
    id: 'supervisor.lever.lock_keeper_tick_s.label',
    defaultMessage: 'Lock holder check interval (seconds)',
  },
  job_exit_poll_s: {
    id: 'supervisor.lever.job_exit_poll_s.label',
    defaultMessage: 'Check whether a job has ended every (seconds)',
  },
  compaction_stall_s: {
    id: 'supervisor.lever.compaction_stall_s.label',
    defaultMessage: 'Cut a compaction with no sign of life after (seconds)',
  },
  compaction_steer_cut_s: {
    id: 'supervisor.lever.compaction_steer_cut_s.label',
    defaultMessage: 'Let a waiting steer cut a quiet compaction after (seconds)',
  },
  job_route: { id: 'supervisor.lever.job_route.label', defaultMessage: 'Where jobs run' },
  place_strategy: { id: 'supervisor.lever.place_strategy.label', defaultMessage: 'Where jobs are placed' },
  place_exclude: { id: 'supervisor.lever.place_exclude.label', defaultMessage: 'Macs never used for jobs' },
  place_probe_timeout_s: {
    id: 'supervisor.lever.place_probe_timeout_s.label',
    defaultMessage: 'Node reading wait (s)',
  },
  size_learn_runs: { id: 'supervisor.lever.size_learn_runs.label', defaultMessage: 'Runs a job size is learned from' },
  node_run_path: { id: 'supervisor.lever.node_run_path.label', defaultMessage: 'node-run program' },
  job_launch_timeout_s: {
    id: 'supervisor.lever.job_launch_timeout_s.label',
    defaultMessage: 'Time limit for a job launch (seconds)',
  },
  job_timeout_factor: { id: 'supervisor.lever.job_timeout_factor.label', defaultMessage: 'Job time limit multiplier' },
  job_default_timeout_s: {
    id: 'supervisor.lever.job_default_timeout_s.label',
    defaultMessage: 'Default job time limit (seconds)',
  },
  line_tokens: { id: 'supervisor.lever.line_tokens.label', defaultMessage: 'Steer or stop answer length (tokens)' },
  start_tokens: { id: 'supervisor.lever.start_tokens.label', defaultMessage: 'Start answer length (tokens)' },
  wake_line_chars: { id: 'supervisor.lever.wake_line_chars.label', defaultMessage: 'Wake-up line length (characters)' },
  digest_chars: { id: 'supervisor.lever.digest_chars.label', defaultMessage: 'Digest length (characters)' },
  status_tokens: { id: 'supervisor.lever.status_tokens.label', defaultMessage: 'Status line length (tokens)' },
  wake_tokens: { id: 'supervisor.lever.wake_tokens.label', defaultMessage: 'Wake-up line length (tokens)' },
  steer_rows_chars: {
    id: 'supervisor.lever.steer_rows_chars.label',
    defaultMessage: "Characters of a checker's defect rows a steer carries to Vesk",
  },
  digest_tokens: { id: 'supervisor.lever.digest_tokens.label', defaultMessage: 'Digest length (tokens)' },
  tail_tokens: { id: 'supervisor.lever.tail_tokens.label', defaultMessage: 'Tail length (tokens)' },
  token_margin_pct: { id: 'supervisor.lever.token_margin_pct.label', defaultMessage: 'Token count margin (percent)' },
  turn_quote_chars: {
    id: 'supervisor.lever.turn_quote_chars.label',
    defaultMessage: 'Reply quote length (characters)',
  },
  start_window_app: {
    id: 'supervisor.lever.start_window_app.label',
    defaultMessage: 'App that opens a started session',
  },
  audit_keep_days: { id: 'supervisor.lever.audit_keep_days.label', defaultMessage: 'Keep the audit for (days)' },
  update_ignores_jobs: {
    id: 'supervisor.lever.update_ignores_jobs.label',
    defaultMessage: 'Update without waiting for open jobs',
  },
  events_page_max: { id: 'supervisor.lever.events_page_max.label', defaultMessage: 'Most events per page' },
  store_busy_timeout_ms: {
    id: 'supervisor.lever.store_busy_timeout_ms.label',
    defaultMessage: 'Database lock wait (milliseconds)',
  },
  open_retry_secs: {
    id: 'supervisor.lever.open_retry_secs.label',
    defaultMessage: 'Wait before reopening the database (seconds)',
  },
})

export const leverDocs = defineMessages({
  wakes_per_hour: {
    id: 'supervisor.lever.wakes_per_hour.doc',
    defaultMessage: 'How many wake-up lines the Dovuziva gets per hour before the rest are folded into one count.',
  },
  stall_no_output_min: {
    id: 'supervisor.lever.stall_no_output_min.doc',
    defaultMessage: 'A running job that produces no output for this many minutes is marked Stalled.',
  },
  unrecorded_diff_s: {
    id: 'supervisor.lever.unrecorded_diff_s.doc',
    defaultMessage:
      "How often each job's files are compared for changes no tool recorded; 0 turns it off. It backs a take-over whose hook timed out.",
  },
  wait_max_min: {
    id: 'supervisor.lever.wait_max_min.doc',
    defaultMessage:
      'A job that’s refused by a rule or a full Mac waits and tries again. After this many minutes, it gives up and fails.',
  },
  wake_flip_window_s: {
    id: 'supervisor.lever.wake_flip_window_s.doc',
    defaultMessage:
      'After a wake line about a waiting job, no more are sent for this many seconds if the job switches between waiting and running.',
  },
  wake_backoff_base_s: {
    id: 'supervisor.lever.wake_backoff_base_s.doc',
    defaultMessage:
      'When the same kind of vigil trip fires again on a job whose state has not changed, it wakes the Dovuziva only after this many seconds, and the wait doubles after each wake. A new job state always wakes.',
  },
  wake_backoff_cap_s: {
    id: 'supervisor.lever.wake_backoff_cap_s.doc',
    defaultMessage:
      'The wait between wakes for the same kind of vigil trip doubles each time, up to this many seconds.',
  },
  heartbeat_min: {
    id: 'supervisor.lever.heartbeat_min.doc',
    defaultMessage: 'How often a keep-warm line is sent while a job is open; leave it blank to turn it off.',
  },
  policy_denied_wake_repeats: {
    id: 'supervisor.lever.policy_denied_wake_repeats.doc',
    defaultMessage: 'The Dovuziva is woken when the same rule has refused the same action this many times in one job.',
  },
  wake_kinds: {
    id: 'supervisor.lever.wake_kinds.doc',
    defaultMessage: 'The kinds of event that are allowed to wake the Dovuziva.',
  },
  presence_timeout_s: {
    id: 'supervisor.lever.presence_timeout_s.doc',
    defaultMessage:
      'How long a Dovuziva still shows as connected after its last check for wake lines. After that, the app shows it as gone and the engine records that it left.',
  },
  presence_followers_max: {
    id: 'supervisor.lever.presence_followers_max.doc',
    defaultMessage:
      'How many Dovuziva connections the engine remembers. A new one replaces the one that has been silent the longest.',
  },
  presence_reviewing_s: {
    id: 'supervisor.lever.presence_reviewing_s.doc',
    defaultMessage:
      'After the engine hands the Dovuziva a wake line for a job, how long that job’s chat banner says Reviewing before it goes back to Watching.',
  },
  presence_ui_poll_s: {
    id: 'supervisor.lever.presence_ui_poll_s.doc',
    defaultMessage:
      'How often the chat banner, the sidebar dot and the job cards check whether a Dovuziva is connected.',
  },
  wake_states: {
    id: 'supervisor.lever.wake_states.doc',
    defaultMessage:
      'Job states that wake the Dovuziva when a job moves into them; running:told means the job moved on from a state the Dovuziva was already told about.',
  },
  auto_nudges: {
    id: 'supervisor.lever.auto_nudges.doc',
    defaultMessage:
      'How many times the engine tells a session that stopped too early to continue, before it wakes the Dovuziva instead. Set to 0 to send no nudges.',
  },
  after_failed_nudges: {
    id: 'supervisor.lever.after_failed_nudges.doc',
    defaultMessage:
      'After this many nudges without progress, the Dovuziva may ask to take over the job. A job’s own contract can set a different number.',
  },
  after_failed_gate_rounds: {
    id: 'supervisor.lever.after_failed_gate_rounds.doc',
    defaultMessage:
      'After a required check has failed in this many rounds, the Dovuziva may ask to take over the job. A job’s own contract can set a different number.',
  },
  takeover_lease_min: {
    id: 'supervisor.lever.takeover_lease_min.doc',
    defaultMessage:
      'How many minutes a take-over lasts. After that, the Dovuziva can no longer write, and the job is checked again.',
  },
  takeover_evidence_proofs: {
    id: 'supervisor.lever.takeover_evidence_proofs.doc',
    defaultMessage:
      'How many of the latest failed proofs are recorded as the reason for a take-over. Set to 0 to record none.',
  },
  independent_check_over_min: {
    id: 'supervisor.lever.independent_check_over_min.doc',
    defaultMessage:
      'A job planned to take longer than this many minutes only counts as done once someone other than its own session has reviewed it.',
  },
  long_job_cause_over_min: {
    id: 'supervisor.lever.long_job_cause_over_min.doc',
    defaultMessage: 'A job planned to take longer than this many minutes has to say why, and is watched by the vigil.',
  },
  long_job_why_min_chars: {
    id: 'supervisor.lever.long_job_why_min_chars.doc',
    defaultMessage: 'A long job is refused if the reason given for its length is shorter than this many characters.',
  },
  barrier_off: {
    id: 'supervisor.lever.barrier_off.doc',
    defaultMessage: 'Permits a person-capable guard to run with no barrier. The guard must also ask.',
  },
  barrier_allow_ssh: {
    id: 'supervisor.lever.barrier_allow_ssh.doc',
    defaultMessage:
      'Lets commands inside the barrier open SSH connections. The barrier doesn’t limit what they change on the other machine.',
  },
  barrier_allow_appleevents: {
    id: 'supervisor.lever.barrier_allow_appleevents.doc',
    defaultMessage:
      'Lets commands inside the barrier control other apps with AppleEvents. Those apps run outside the barrier and can write anywhere.',
  },
  barrier_write_extra: {
    id: 'supervisor.lever.barrier_write_extra.doc',
    defaultMessage:
      'Folders that every job may write to, in addition to its own folder tree and the temp folders. Use absolute paths. Leave empty to add none.',
  },
  barrier_deny_ports: {
    id: 'supervisor.lever.barrier_deny_ports.doc',
    defaultMessage:
      "Ports refused inside the barrier beside the engine and the app's listeners: Link control, Link controller, the MLX engine's usual port.",
  },
  bound_tools: {
    id: 'supervisor.lever.bound_tools.doc',
    defaultMessage: 'The only tools a session may call while it belongs to a job. Calls to any other tool are refused.',
  },
  barrier_deny_mach: {
    id: 'supervisor.lever.barrier_deny_mach.doc',
    defaultMessage:
      'macOS services that commands inside the barrier can’t reach, by their Mach names. They include the keychain, preferences and clipboard.',
  },
  barrier_control_dirs: {
    id: 'supervisor.lever.barrier_control_dirs.doc',
    defaultMessage:
      'Folders in the home folder and in projects that control how agents behave. Nothing inside the barrier can write to them, so a job can’t change its own rules.',
  },
  barrier_git_frozen: {
    id: 'supervisor.lever.barrier_git_frozen.doc',
    defaultMessage:
      'Files and folders inside .git that no job may change, because they decide which programs Git runs and which files it touches.',
  },
  barrier_temp_roots: {
    id: 'supervisor.lever.barrier_temp_roots.doc',
    defaultMessage:
      'System folders for temporary files that commands inside the barrier may write to. Many build tools fail without them.',
  },
  barrier_socket_allow: {
    id: 'supervisor.lever.barrier_socket_allow.doc',
    defaultMessage:
      'Local sockets that commands inside the barrier may connect to. All others are blocked, because a program behind one could act on a command’s behalf.',
  },
  barrier_look_timeout_secs: {
    id: 'supervisor.lever.barrier_look_timeout_secs.doc',
    defaultMessage:
      'How many seconds the engine spends finding the ports the app listens on before a barrier goes up. If it runs out of time, the job doesn’t start.',
  },
  bound_denied_providers: {
    id: 'supervisor.lever.bound_denied_providers.doc',
    defaultMessage:
      'Providers that a job’s session can’t use, because they run their own tools, which the rules and the barrier can’t see.',
  },
  conf_book_tools: {
    id: 'supervisor.lever.conf_book_tools.doc',
    defaultMessage:
      'These tools only take notes or read the job’s status. Calling them doesn’t make the evidence for the job’s work any stronger or weaker.',
  },
  conf_exit_text: {
    id: 'supervisor.lever.conf_exit_text.doc',
    defaultMessage: 'Output that says the tool failed although the tool exited 0. Read over the last 250 characters.',
  },
  confidence_floor_outward: {
    id: 'supervisor.lever.confidence_floor_outward.doc',
    defaultMessage: 'The confidence level an outward step needs, or off.',
  },
  rule_overlap_threshold: {
    id: 'supervisor.lever.rule_overlap_threshold.doc',
    defaultMessage:
      'If the share of words that a new rule has in common with an existing one reaches this value (from 0 to 1), you’re asked which one to keep.',
  },
  memory_verbs: {
    id: 'supervisor.lever.memory_verbs.doc',
    defaultMessage:
      'In a job’s session, calls to these tools aren’t carried out. They’re kept as proposals for you until the job has ended.',
  },
  recall_in_bound: {
    id: 'supervisor.lever.recall_in_bound.doc',
    defaultMessage:
      'Lets a job’s session read memories from other chats. When this is off, it starts with only its contract.',
  },
  rided_interval_s: {
    id: 'supervisor.lever.rided_interval_s.doc',
    defaultMessage: 'How often each running job is checked, in seconds. A problem can go unnoticed for this long.',
  },
  rided_poll_s: {
    id: 'supervisor.lever.rided_poll_s.doc',
    defaultMessage:
      'How often the engine looks for jobs that are due for a vigil check, in seconds. A check can be late by this much.',
  },
  work_window_s: {
    id: 'supervisor.lever.work_window_s.doc',
    defaultMessage:
      'A job counts as working if there were tokens, CPU time, disk activity or new output within this many seconds.',
  },
  work_cpu_ms_per_s: {
    id: 'supervisor.lever.work_cpu_ms_per_s.doc',
    defaultMessage:
      "CPU milliseconds per second a tool call's process tree must use to count as work (50 is 5% of one core). A sleep or wait uses none.",
  },
  work_io_bytes_per_s: {
    id: 'supervisor.lever.work_io_bytes_per_s.doc',
    defaultMessage:
      'How many bytes per second a tool call’s processes have to read or write to count as working (65536 is 64 KB).',
  },
  work_model_grace_s: {
    id: 'supervisor.lever.work_model_grace_s.doc',
    defaultMessage:
      'How many seconds a model call counts as working before its first token arrives, since reading a long context produces no output.',
  },
  state_mismatch_min: {
    id: 'supervisor.lever.state_mismatch_min.doc',
    defaultMessage: 'The Dovuziva is woken when a job claims to be running but has done no work for this many minutes.',
  },
  state_mismatch_shell_margin_s: {
    id: 'supervisor.lever.state_mismatch_shell_margin_s.doc',
    defaultMessage:
      'If a shell command looks idle, the wake comes this many seconds before the command times out, while there’s still something to save.',
  },
  rided_stuck_tool_min: {
    id: 'supervisor.lever.rided_stuck_tool_min.doc',
    defaultMessage: 'The vigil trips when a tool call has been running for this many minutes without doing any work.',
  },
  rided_error_loop_n: {
    id: 'supervisor.lever.rided_error_loop_n.doc',
    defaultMessage: 'The vigil trips when this many of a session’s latest tool calls have failed.',
  },
  rided_error_loop_window: {
    id: 'supervisor.lever.rided_error_loop_window.doc',
    defaultMessage: 'How many of a session’s latest tool results are checked for failures. Earlier ones are ignored.',
  },
  rided_repeat_n: {
    id: 'supervisor.lever.rided_repeat_n.doc',
    defaultMessage: 'The vigil trips when a session makes the same call with the same input this many times.',
  },
  rided_repeat_window: {
    id: 'supervisor.lever.rided_repeat_window.doc',
    defaultMessage: 'How many of a session’s latest tool calls are checked for repeats. Earlier ones are ignored.',
  },
  rided_no_progress_min: {
    id: 'supervisor.lever.rided_no_progress_min.doc',
    defaultMessage:
      'The vigil trips when a session has been busy for this many minutes without any file, check or proof changing.',
  },
  rided_no_progress_tools: {
    id: 'supervisor.lever.rided_no_progress_tools.doc',
    defaultMessage:
      'A lack of progress only counts after this many tool calls, so that a session has time to read and think first.',
  },
  rided_repeat_fail_n: {
    id: 'supervisor.lever.rided_repeat_fail_n.doc',
    defaultMessage: 'The vigil trips when the same check has failed this many times in a row with the same output.',
  },
  rided_unheard_grace_min: {
    id: 'supervisor.lever.rided_unheard_grace_min.doc',
    defaultMessage:
      'After a job’s program ends, its session has this many minutes to notice before the Dovuziva is notified.',
  },
  rided_log_tail_lines: {
    id: 'supervisor.lever.rided_log_tail_lines.doc',
    defaultMessage: 'How many lines at the end of a job’s log each vigil check reads.',
  },
  rided_read_chars: {
    id: 'supervisor.lever.rided_read_chars.doc',
    defaultMessage: 'How many characters of a log line or status the vigil quotes in its own lines.',
  },
  rided_read_timeout_s: {
    id: 'supervisor.lever.rided_read_timeout_s.doc',
    defaultMessage: 'If reading a job’s status or log takes longer than this many seconds, it counts as unreadable.',
  },
  rided_node_jobs: {
    id: 'supervisor.lever.rided_node_jobs.doc',
    defaultMessage:
      'The path of the program the vigil uses to check on jobs on other Macs. If it’s empty, only jobs on this Mac are checked.',
  },
  first_token_factor: {
    id: 'supervisor.lever.first_token_factor.doc',
    defaultMessage:
      'A model’s first token is due after the expected time to read the context, multiplied by this number.',
  },
  first_token_slack_s: {
    id: 'supervisor.lever.first_token_slack_s.doc',
    defaultMessage: 'Extra seconds added to the deadline for the first token, for every model.',
  },
  first_token_unmeasured_s: {
    id: 'supervisor.lever.first_token_unmeasured_s.doc',
    defaultMessage:
      'How many seconds a model can take to produce its first token if its reading speed has never been measured.',
  },
  context_prefill_budget_s: {
    id: 'supervisor.lever.context_prefill_budget_s.doc',
    defaultMessage: 'A job’s context is kept short enough for its local model to reread it within this many seconds.',
  },
  context_prefill_derate: {
    id: 'supervisor.lever.context_prefill_derate.doc',
    defaultMessage:
      'Models read long contexts more slowly than their measured speed. The ceiling assumes this share of that speed, from 0 to 1.',
  },
  context_unmeasured_ceiling: {
    id: 'supervisor.lever.context_unmeasured_ceiling.doc',
    defaultMessage:
      'The maximum number of tokens in a job’s context while its local model’s reading speed isn’t known. Set to 0 for no limit.',
  },
  context_turn_warn_s: {
    id: 'supervisor.lever.context_turn_warn_s.doc',
    defaultMessage:
      'If a turn in a job’s session takes longer than this many seconds, a warning says that its context may be too long.',
  },
  model_retries: {
    id: 'supervisor.lever.model_retries.doc',
    defaultMessage:
      'How many times a turn is retried after a model or provider error before the job fails. Set to 0 to never retry.',
  },
  model_backoff_s: {
    id: 'supervisor.lever.model_backoff_s.doc',
    defaultMessage:
      'How many seconds a session waits before retrying a turn after a model or provider error. Set to 0 to retry immediately.',
  },
  check_fresh_rounds: {
    id: 'supervisor.lever.check_fresh_rounds.doc',
    defaultMessage:
      'If files change while the checks run, the results are out of date and the checks run again, up to this many times.',
  },
  check_runs_all_after_fail: {
    id: 'supervisor.lever.check_runs_all_after_fail.doc',
    defaultMessage:
      'Keep running the other checks after a required one fails. You see every failure at once, but wait longer for the first.',
  },
  validator_path: {
    id: 'supervisor.lever.validator_path.doc',
    defaultMessage:
      'The PATH used to run checks instead of your own, with folders separated by colons. This stops a job from slipping in its own programs.',
  },
  validator_output_tail_bytes: {
    id: 'supervisor.lever.validator_output_tail_bytes.doc',
    defaultMessage: 'How many bytes from the end of a check’s output are kept in its proof row.',
  },
  validator_timeout_s: {
    id: 'supervisor.lever.validator_timeout_s.doc',
    defaultMessage: 'A check that takes longer than this many seconds is stopped and counts as failed.',
  },
  tree_digest_skip: {
    id: 'supervisor.lever.tree_digest_skip.doc',
    defaultMessage:
      'Files and folders with these names are ignored when the engine checks whether a job’s folder tree has changed.',
  },
  wait_clean_probes: {
    id: 'supervisor.lever.wait_clean_probes.doc',
    defaultMessage: 'A job waiting for room only starts after this many checks in a row have found enough.',
  },
  wait_probe_s: {
    id: 'supervisor.lever.wait_probe_s.doc',
    defaultMessage:
      'While a job is waiting for room, its Mac’s memory and load are checked again after this many seconds.',
  },
  lock_max_s: {
    id: 'supervisor.lever.lock_max_s.doc',
    defaultMessage: 'A lock without an end time is released after this many seconds, even if nobody has released it.',
  },
  lock_grace_s: {
    id: 'supervisor.lever.lock_grace_s.doc',
    defaultMessage: 'How many seconds a lock stays valid after its end time, in case a job runs slightly over.',
  },
  lock_pid_start_slack_s: {
    id: 'supervisor.lever.lock_pid_start_slack_s.doc',
    defaultMessage:
      'A lock’s process is identified by its ID and start time. If the start times differ by more than this many seconds, it counts as a different process.',
  },
  lock_pending_s: {
    id: 'supervisor.lever.lock_pending_s.doc',
    defaultMessage:
      'If the program that starts a job exits before the job is running, the job’s lock is kept for this many seconds.',
  },
  lock_flock_wait_s: {
    id: 'supervisor.lever.lock_flock_wait_s.doc',
    defaultMessage: 'How many seconds a job waits for access to a Mac’s lock file before it’s refused.',
  },
  lock_keeper_tick_s: {
    id: 'supervisor.lever.lock_keeper_tick_s.doc',
    defaultMessage:
      'How often the engine checks whether the program holding a lock is still running, in seconds, so that a crashed one doesn’t block other jobs.',
  },
  job_exit_poll_s: {
    id: 'supervisor.lever.job_exit_poll_s.doc',
    defaultMessage:
      'How often the engine checks whether a job’s program is still running, in seconds. It can take this long to notice that it has ended.',
  },
  compaction_stall_s: {
    id: 'supervisor.lever.compaction_stall_s.doc',
    defaultMessage:
      'If compacting a job’s chat shows no activity for this many seconds, it’s cancelled and the Dovuziva is notified.',
  },
  compaction_steer_cut_s: {
    id: 'supervisor.lever.compaction_steer_cut_s.doc',
    defaultMessage:
      'If the Dovuziva sends a message while the chat is being compacted, and the compaction shows no activity for this many seconds, it’s cancelled.',
  },
  job_route: {
    id: 'supervisor.lever.job_route.doc',
    defaultMessage:
      'Where job run goes: node-run, link, or auto, which is node-run when it is on this Mac and Link otherwise.',
  },
  place_strategy: {
    id: 'supervisor.lever.place_strategy.doc',
    defaultMessage:
      'How job run places a job with no host: local-first (keep it on the main Mac while it fits, then the others by most room), prefer (every Mac by most room) or selfish (others first). Blank reads node-limits.json `strategy`, shared with node-run, else local-first.',
  },
  place_exclude: {
    id: 'supervisor.lever.place_exclude.doc',
    defaultMessage: 'Names of Macs that never get any jobs. A job that asks for one of them as its host is refused.',
  },
  place_probe_timeout_s: {
    id: 'supervisor.lever.place_probe_timeout_s.doc',
    defaultMessage:
      'A Mac that hasn’t reported how much room it has after this many seconds is skipped when a job is placed.',
  },
  size_learn_runs: {
    id: 'supervisor.lever.size_learn_runs.doc',
    defaultMessage:
      'After this many runs of the same kind, a job’s memory is planned from what those runs used instead of what it asks for.',
  },
  node_run_path: {
    id: 'supervisor.lever.node_run_path.doc',
    defaultMessage: 'The path of the program that starts jobs on your Macs when “Where jobs run” is set to node-run.',
  },
  job_launch_timeout_s: {
    id: 'supervisor.lever.job_launch_timeout_s.doc',
    defaultMessage: 'If a job isn’t running this many seconds after it was sent to its Mac, it counts as not started.',
  },
  job_timeout_factor: {
    id: 'supervisor.lever.job_timeout_factor.doc',
    defaultMessage: 'A job is stopped once it has run for its planned time multiplied by this number.',
  },
  job_default_timeout_s: {
    id: 'supervisor.lever.job_default_timeout_s.doc',
    defaultMessage: 'The time limit, in seconds, for jobs without a planned time.',
  },
  line_tokens: {
    id: 'supervisor.lever.line_tokens.doc',
    defaultMessage: 'The reply the Dovuziva gets when it steers or stops a job is shortened to this many tokens.',
  },
  start_tokens: {
    id: 'supervisor.lever.start_tokens.doc',
    defaultMessage: 'The reply the Dovuziva gets when it starts a session is shortened to this many tokens.',
  },
  wake_line_chars: {
    id: 'supervisor.lever.wake_line_chars.doc',
    defaultMessage:
      'A line that wakes the Dovuziva is shortened to this many characters before its tokens are counted.',
  },
  digest_chars: {
    id: 'supervisor.lever.digest_chars.doc',
    defaultMessage: 'The digest of a job’s events is shortened to this many characters before its tokens are counted.',
  },
  status_tokens: {
    id: 'supervisor.lever.status_tokens.doc',
    defaultMessage: 'The maximum number of tokens in each job’s line when the Dovuziva asks for the status.',
  },
  wake_tokens: {
    id: 'supervisor.lever.wake_tokens.doc',
    defaultMessage:
      'A line that wakes the Dovuziva is shortened to this many tokens, so that it takes up little of its context.',
  },
  steer_rows_chars: {
    id: 'supervisor.lever.steer_rows_chars.doc',
    defaultMessage:
      "Characters of a checker or judge's defect rows a steer carries to Vesk. A row is never cut: whole rows are dropped from the end and the steer says how many. The first row always goes.",
  },
  digest_tokens: {
    id: 'supervisor.lever.digest_tokens.doc',
    defaultMessage: 'The maximum number of tokens in the digest that tells the Dovuziva what happened in a job.',
  },
  tail_tokens: {
    id: 'supervisor.lever.tail_tokens.doc',
    defaultMessage: 'The maximum number of tokens the Dovuziva gets when it reads a session’s latest output.',
  },
  token_margin_pct: {
    id: 'supervisor.lever.token_margin_pct.doc',
    defaultMessage:
      "Token budgets are counted with the o200k tokenizer and multiplied by this percent, because Claude's tokenizer counts more on ids and numbers; this margin has not been measured against Claude's own count yet.",
  },
  turn_quote_chars: {
    id: 'supervisor.lever.turn_quote_chars.doc',
    defaultMessage:
      'How many characters of a session’s last reply are quoted when a turn ends but its job is still open.',
  },
  start_window_app: {
    id: 'supervisor.lever.start_window_app.doc',
    defaultMessage:
      'The app that opens to show a session the Dovuziva has started, with each argument on its own line. Leave empty to open none.',
  },
  audit_keep_days: {
    id: 'supervisor.lever.audit_keep_days.doc',
    defaultMessage: 'How many days an audit entry stays in the chain before the engine may archive it.',
  },
  update_ignores_jobs: {
    id: 'supervisor.lever.update_ignores_jobs.doc',
    defaultMessage:
      'Lets the app install an update while jobs are open. The jobs are interrupted and have to be checked again afterwards.',
  },
  events_page_max: {
    id: 'supervisor.lever.events_page_max.doc',
    defaultMessage: 'The most events one events/list call returns.',
  },
  store_busy_timeout_ms: {
    id: 'supervisor.lever.store_busy_timeout_ms.doc',
    defaultMessage:
      'How many milliseconds a write waits if another program is using the supervisor’s database. After that, it fails.',
  },
  open_retry_secs: {
    id: 'supervisor.lever.open_retry_secs.doc',
    defaultMessage:
      'If the supervisor’s database can’t be opened, the engine tries again after this many seconds. No jobs can run until it succeeds.',
  },
})

export const leverGroupLabels = defineMessages({
  wakes: { id: 'supervisor.settings.group.wakes', defaultMessage: 'Wakes' },
  takeover: { id: 'supervisor.settings.group.takeover', defaultMessage: 'Nudges, take-over and long jobs' },
  barrier: { id: 'supervisor.settings.group.barrier', defaultMessage: 'Barrier and bound sessions' },
  confidence: { id: 'supervisor.settings.group.confidence', defaultMessage: 'Confidence' },
  rules: { id: 'supervisor.settings.group.rules', defaultMessage: 'Rules and memory' },
  rided: { id: 'supervisor.settings.group.rided', defaultMessage: 'Daviz' },
  model: { id: 'supervisor.settings.group.model', defaultMessage: 'Model faults' },
  checks: { id: 'supervisor.settings.group.checks', defaultMessage: 'Checks and validators' },
  jobs: { id: 'supervisor.settings.group.jobs', defaultMessage: 'Jobs and locks' },
  budgets: { id: 'supervisor.settings.group.budgets', defaultMessage: 'Budgets of what the Dovuziva reads' },
  engine: { id: 'supervisor.settings.group.engine', defaultMessage: 'Engine' },
})

export const wakeKindLabels = defineMessages({
  job_state: { id: 'supervisor.wakeKind.job_state', defaultMessage: 'A job changed state' },
  check_owed: {
    id: 'supervisor.wakeKind.check_owed',
    defaultMessage: 'A job waits on an independent check nobody has given',
  },
  turn_ended_open: {
    id: 'supervisor.wakeKind.turn_ended_open',
    defaultMessage: 'A turn ended with the job still open',
  },
  cap_reached: { id: 'supervisor.wakeKind.cap_reached', defaultMessage: 'A job hit a cap' },
  tamper_detected: { id: 'supervisor.wakeKind.tamper_detected', defaultMessage: 'Tampering was detected' },
  compaction_stalled: { id: 'supervisor.wakeKind.compaction_stalled', defaultMessage: 'A compaction was cut' },
  takeover_requested: { id: 'supervisor.wakeKind.takeover_requested', defaultMessage: 'A take-over was asked for' },
  takeover_granted: { id: 'supervisor.wakeKind.takeover_granted', defaultMessage: 'A take-over was granted' },
  takeover_refused: { id: 'supervisor.wakeKind.takeover_refused', defaultMessage: 'A take-over was refused' },
  takeover_ended: { id: 'supervisor.wakeKind.takeover_ended', defaultMessage: 'A take-over ended' },
  rided_trip: { id: 'supervisor.wakeKind.rided_trip', defaultMessage: 'The vigil tripped' },
  policy_denied: { id: 'supervisor.wakeKind.policy_denied', defaultMessage: 'A rule refused an action' },
  policy_woke: { id: 'supervisor.wakeKind.policy_woke', defaultMessage: 'A rule asked to wake the Dovuziva' },
  engine_restarted: { id: 'supervisor.wakeKind.engine_restarted', defaultMessage: 'The engine restarted' },
  rule_confirm_due: { id: 'supervisor.wakeKind.rule_confirm_due', defaultMessage: 'A rule is due for confirmation' },
  unrecorded_change: {
    id: 'supervisor.wakeKind.unrecorded_change',
    defaultMessage: 'Files changed with no tool recorded',
  },
  job_status_unreadable: {
    id: 'supervisor.wakeKind.job_status_unreadable',
    defaultMessage: "A job's status could not be read",
  },
  job_exit_unread: { id: 'supervisor.wakeKind.job_exit_unread', defaultMessage: "A job's end was never read" },
  run_dequeued: { id: 'supervisor.wakeKind.run_dequeued', defaultMessage: 'A job that waited for room started' },
  run_ticket_refused: {
    id: 'supervisor.wakeKind.run_ticket_refused',
    defaultMessage: 'A job that waited for room can never start',
  },
})
