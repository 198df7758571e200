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
    defaultMessage: 'A running job that writes nothing for this many minutes is marked Stalled.',
  },
  unrecorded_diff_s: {
    id: 'supervisor.lever.unrecorded_diff_s.doc',
    defaultMessage:
      "How often each job's files are compared for changes no tool recorded; 0 turns it off. It backs a take-over whose hook timed out.",
  },
  wait_max_min: {
    id: 'supervisor.lever.wait_max_min.doc',
    defaultMessage:
      'When a rule or a full Mac refuses a job, it waits and asks again. After this many minutes it stops waiting and fails.',
  },
  wake_flip_window_s: {
    id: 'supervisor.lever.wake_flip_window_s.doc',
    defaultMessage:
      'After a wake line about a job that waits, further flips between waiting and running send none for this many seconds.',
  },
  wake_backoff_base_s: {
    id: 'supervisor.lever.wake_backoff_base_s.doc',
    defaultMessage:
      'When the same kind of vigil trip fires again on a job whose state has not changed, it wakes the Dovuziva only after this many seconds, and the wait doubles after each wake. A new job state always wakes.',
  },
  wake_backoff_cap_s: {
    id: 'supervisor.lever.wake_backoff_cap_s.doc',
    defaultMessage:
      'The doubling wait between wakes for the same kind of vigil trip never grows beyond this many seconds.',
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
      'How long after its last check for wake lines a Dovuziva still shows as connected. Past it, the app shows it as gone and the engine records that it left.',
  },
  presence_followers_max: {
    id: 'supervisor.lever.presence_followers_max.doc',
    defaultMessage:
      'How many Dovuziva connections the engine remembers. A further one takes the place of the one that was silent the longest.',
  },
  presence_reviewing_s: {
    id: 'supervisor.lever.presence_reviewing_s.doc',
    defaultMessage:
      'After the engine hands the Dovuziva a wake line for a job, how long that job’s chat banner says Reviewing before it goes back to Watching.',
  },
  presence_ui_poll_s: {
    id: 'supervisor.lever.presence_ui_poll_s.doc',
    defaultMessage:
      'How often the chat banner, the sidebar dot and the job cards ask the engine again whether a Dovuziva is connected.',
  },
  wake_states: {
    id: 'supervisor.lever.wake_states.doc',
    defaultMessage:
      'Job states that wake the Dovuziva when a job moves into them; running:told means the job moved on from a state the Dovuziva was already told about.',
  },
  auto_nudges: {
    id: 'supervisor.lever.auto_nudges.doc',
    defaultMessage:
      'How often the engine itself tells a session that stopped too early to go on, before it wakes the Dovuziva instead. 0 sends no nudge.',
  },
  after_failed_nudges: {
    id: 'supervisor.lever.after_failed_nudges.doc',
    defaultMessage:
      'After this many nudges without progress the Dovuziva may ask to take the job over. A job’s own contract can name another number.',
  },
  after_failed_gate_rounds: {
    id: 'supervisor.lever.after_failed_gate_rounds.doc',
    defaultMessage:
      'After this many rounds in which a required check failed, the Dovuziva may ask to take the job over. A job’s own contract can name another number.',
  },
  takeover_lease_min: {
    id: 'supervisor.lever.takeover_lease_min.doc',
    defaultMessage:
      'How many minutes a granted take-over lasts. Then the Dovuziva can no longer write, and the job is checked again.',
  },
  takeover_evidence_proofs: {
    id: 'supervisor.lever.takeover_evidence_proofs.doc',
    defaultMessage:
      'How many of the newest failing proof rows are written into a take-over’s record, as the reason for it. 0 records none.',
  },
  independent_check_over_min: {
    id: 'supervisor.lever.independent_check_over_min.doc',
    defaultMessage:
      'A job that was planned for more than this many minutes is only done when somebody other than its own session has given a verdict.',
  },
  long_job_cause_over_min: {
    id: 'supervisor.lever.long_job_cause_over_min.doc',
    defaultMessage:
      'A job that is planned for more than this many minutes has to say why it takes so long, and the vigil looks after it.',
  },
  long_job_why_min_chars: {
    id: 'supervisor.lever.long_job_why_min_chars.doc',
    defaultMessage: 'A long job is refused when the reason given for its length has fewer characters than this.',
  },
  barrier_off: {
    id: 'supervisor.lever.barrier_off.doc',
    defaultMessage: 'Permits a person-capable guard to run with no barrier. The guard must also ask.',
  },
  barrier_allow_ssh: {
    id: 'supervisor.lever.barrier_allow_ssh.doc',
    defaultMessage:
      'Lets commands inside the barrier open SSH connections. What they change on the other machine is not held back.',
  },
  barrier_allow_appleevents: {
    id: 'supervisor.lever.barrier_allow_appleevents.doc',
    defaultMessage:
      'Lets commands inside the barrier steer other apps with AppleEvents. Those apps run outside the barrier and may write anywhere.',
  },
  barrier_write_extra: {
    id: 'supervisor.lever.barrier_write_extra.doc',
    defaultMessage:
      'Folders that every job may write to, beside its own folder tree and the temp folders. Give absolute paths; without any, nothing is added.',
  },
  barrier_deny_ports: {
    id: 'supervisor.lever.barrier_deny_ports.doc',
    defaultMessage:
      "Ports refused inside the barrier beside the engine and the app's listeners: Link control, Link controller, the MLX engine's usual port.",
  },
  bound_tools: {
    id: 'supervisor.lever.bound_tools.doc',
    defaultMessage:
      'The only tools that a session may call while it belongs to a job. Calls of all others are refused.',
  },
  barrier_deny_mach: {
    id: 'supervisor.lever.barrier_deny_mach.doc',
    defaultMessage:
      'macOS services that a command inside the barrier cannot reach, by their Mach names: among them the keychain, the preferences and the clipboard.',
  },
  barrier_control_dirs: {
    id: 'supervisor.lever.barrier_control_dirs.doc',
    defaultMessage:
      'Folders below the home folder and in projects that steer agents. Nothing inside the barrier can write to them, so a job cannot change its own rules.',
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
      'Local sockets that commands inside the barrier may connect to. All others are refused, since a program behind one could act for them.',
  },
  barrier_look_timeout_secs: {
    id: 'supervisor.lever.barrier_look_timeout_secs.doc',
    defaultMessage:
      'How many seconds the engine looks for the ports on which the app listens before a barrier goes up. When the time runs out, the job does not start.',
  },
  bound_denied_providers: {
    id: 'supervisor.lever.bound_denied_providers.doc',
    defaultMessage:
      'Providers that no job’s session may use: they run tools of their own, which neither the rules nor the barrier would see.',
  },
  conf_book_tools: {
    id: 'supervisor.lever.conf_book_tools.doc',
    defaultMessage:
      'Calls of these tools only keep notes or read the job’s status. They make the evidence for its work neither better nor worse.',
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
      'The share of words in common, from 0 to 1, from which a new rule counts as close to an existing one and you are asked which of them stays.',
  },
  memory_verbs: {
    id: 'supervisor.lever.memory_verbs.doc',
    defaultMessage:
      'In a job’s session, calls of these tools are not carried out. They are held as proposals for you until the job has ended.',
  },
  recall_in_bound: {
    id: 'supervisor.lever.recall_in_bound.doc',
    defaultMessage:
      'Lets a job’s session read what was remembered from other chats. Off, it starts from its contract alone.',
  },
  rided_interval_s: {
    id: 'supervisor.lever.rided_interval_s.doc',
    defaultMessage:
      'Each running job is looked at again after this many seconds. What is wrong with it can stay unseen for that long.',
  },
  rided_poll_s: {
    id: 'supervisor.lever.rided_poll_s.doc',
    defaultMessage:
      'The engine looks this often, in seconds, whether a job’s next vigil check is due. A check can come late by as much.',
  },
  work_window_s: {
    id: 'supervisor.lever.work_window_s.doc',
    defaultMessage:
      'A job counts as working when there were tokens, CPU time, disk traffic or new output within the last so many seconds.',
  },
  work_cpu_ms_per_s: {
    id: 'supervisor.lever.work_cpu_ms_per_s.doc',
    defaultMessage:
      "CPU milliseconds per second a tool call's process tree must use to count as work (50 is 5% of one core). A sleep or wait uses none.",
  },
  work_io_bytes_per_s: {
    id: 'supervisor.lever.work_io_bytes_per_s.doc',
    defaultMessage:
      'Bytes per second that a tool call’s process tree must read or write to count as work (65536 is 64 KB).',
  },
  work_model_grace_s: {
    id: 'supervisor.lever.work_model_grace_s.doc',
    defaultMessage:
      'A model call that has not given its first token yet still counts as work for this many seconds, since reading a long context is silent.',
  },
  state_mismatch_min: {
    id: 'supervisor.lever.state_mismatch_min.doc',
    defaultMessage: 'The Dovuziva is woken when a job says that it runs but has done no work for this many minutes.',
  },
  state_mismatch_shell_margin_s: {
    id: 'supervisor.lever.state_mismatch_shell_margin_s.doc',
    defaultMessage:
      'While a shell command runs, the idle wake comes this many seconds before that command’s own time limit, so that there is still something to save.',
  },
  rided_stuck_tool_min: {
    id: 'supervisor.lever.rided_stuck_tool_min.doc',
    defaultMessage: 'The vigil trips when one tool call has been running for this many minutes without any work.',
  },
  rided_error_loop_n: {
    id: 'supervisor.lever.rided_error_loop_n.doc',
    defaultMessage: 'The vigil trips when this many of a session’s latest tool results are failures.',
  },
  rided_error_loop_window: {
    id: 'supervisor.lever.rided_error_loop_window.doc',
    defaultMessage:
      'Failures are counted among this many of a session’s latest tool results. Earlier ones no longer matter.',
  },
  rided_repeat_n: {
    id: 'supervisor.lever.rided_repeat_n.doc',
    defaultMessage: 'The vigil trips when a session makes the same call with the same input this many times.',
  },
  rided_repeat_window: {
    id: 'supervisor.lever.rided_repeat_window.doc',
    defaultMessage:
      'Repeats are counted among this many of a session’s latest tool calls. Earlier ones no longer matter.',
  },
  rided_no_progress_min: {
    id: 'supervisor.lever.rided_no_progress_min.doc',
    defaultMessage:
      'The vigil trips when a session has been busy for this many minutes and no file, check or proof has changed.',
  },
  rided_no_progress_tools: {
    id: 'supervisor.lever.rided_no_progress_tools.doc',
    defaultMessage:
      'Lack of progress only counts after this many tool calls, so that a session may first read and think.',
  },
  rided_repeat_fail_n: {
    id: 'supervisor.lever.rided_repeat_fail_n.doc',
    defaultMessage: 'The vigil trips when the same check has failed this many times in a row with the same output.',
  },
  rided_unheard_grace_min: {
    id: 'supervisor.lever.rided_unheard_grace_min.doc',
    defaultMessage:
      'When a job’s program has ended, its session has this many minutes to notice. Then the Dovuziva is told.',
  },
  rided_log_tail_lines: {
    id: 'supervisor.lever.rided_log_tail_lines.doc',
    defaultMessage: 'How many of the last lines of a job’s log each vigil check reads.',
  },
  rided_read_chars: {
    id: 'supervisor.lever.rided_read_chars.doc',
    defaultMessage: 'How many characters of a log line or a status the vigil keeps in its own lines.',
  },
  rided_read_timeout_s: {
    id: 'supervisor.lever.rided_read_timeout_s.doc',
    defaultMessage: 'A read of a job’s status or log is given up after this many seconds and counts as unreadable.',
  },
  rided_node_jobs: {
    id: 'supervisor.lever.rided_node_jobs.doc',
    defaultMessage:
      'The program that the vigil asks how a job on another Mac is doing. Give its path; without it, only jobs on this Mac are read.',
  },
  first_token_factor: {
    id: 'supervisor.lever.first_token_factor.doc',
    defaultMessage:
      'A model’s first token is due after the time that reading the context should take, multiplied by this.',
  },
  first_token_slack_s: {
    id: 'supervisor.lever.first_token_slack_s.doc',
    defaultMessage: 'Seconds that are added to the deadline of the first token, whatever the model.',
  },
  first_token_unmeasured_s: {
    id: 'supervisor.lever.first_token_unmeasured_s.doc',
    defaultMessage:
      'How many seconds a model may take to its first token while its reading speed has never been measured.',
  },
  context_prefill_budget_s: {
    id: 'supervisor.lever.context_prefill_budget_s.doc',
    defaultMessage: 'A job’s context is kept so short that its local model can read it anew in this many seconds.',
  },
  context_prefill_derate: {
    id: 'supervisor.lever.context_prefill_derate.doc',
    defaultMessage:
      'A model reads long contexts more slowly than it was measured. The ceiling counts on this share of the measured speed, from 0 to 1.',
  },
  context_unmeasured_ceiling: {
    id: 'supervisor.lever.context_unmeasured_ceiling.doc',
    defaultMessage:
      'The most tokens a job’s context may have while its local model’s reading speed is not known. 0 sets no ceiling.',
  },
  context_turn_warn_s: {
    id: 'supervisor.lever.context_turn_warn_s.doc',
    defaultMessage:
      'A turn of a job’s session that takes more than this many seconds brings up a warning that its context may be too long.',
  },
  model_retries: {
    id: 'supervisor.lever.model_retries.doc',
    defaultMessage:
      'How often a turn that ended in a model’s or a provider’s error is tried again before the job fails. 0 never tries again.',
  },
  model_backoff_s: {
    id: 'supervisor.lever.model_backoff_s.doc',
    defaultMessage:
      'After a model’s or a provider’s error a session rests for this many seconds before it tries the turn again. With 0 it tries at once.',
  },
  check_fresh_rounds: {
    id: 'supervisor.lever.check_fresh_rounds.doc',
    defaultMessage:
      'Files that change while the checks run make their results stale. The checks then run again, at most this many times.',
  },
  check_runs_all_after_fail: {
    id: 'supervisor.lever.check_runs_all_after_fail.doc',
    defaultMessage:
      'After a required check has failed, the others still run. You then see every failure at once, but wait longer for the first.',
  },
  validator_path: {
    id: 'supervisor.lever.validator_path.doc',
    defaultMessage:
      'The PATH with which checks run, in place of your own: folders parted by colons. A job cannot slip in a program of its own that way.',
  },
  validator_output_tail_bytes: {
    id: 'supervisor.lever.validator_output_tail_bytes.doc',
    defaultMessage: 'How many bytes from the end of a check’s output are kept in its proof row.',
  },
  validator_timeout_s: {
    id: 'supervisor.lever.validator_timeout_s.doc',
    defaultMessage: 'A check that has not ended after this many seconds is stopped and counts as failed.',
  },
  tree_digest_skip: {
    id: 'supervisor.lever.tree_digest_skip.doc',
    defaultMessage:
      'Files and folders with these names are left out when the engine looks whether a job’s folder tree has changed.',
  },
  wait_clean_probes: {
    id: 'supervisor.lever.wait_clean_probes.doc',
    defaultMessage: 'A job that waits for room starts only after this many readings in a row found enough of it.',
  },
  wait_probe_s: {
    id: 'supervisor.lever.wait_probe_s.doc',
    defaultMessage:
      'While a job waits for room, the memory and the load of its Mac are read again after this many seconds.',
  },
  lock_max_s: {
    id: 'supervisor.lever.lock_max_s.doc',
    defaultMessage: 'A lock that names no end is released after this many seconds, even if nobody gave it back.',
  },
  lock_grace_s: {
    id: 'supervisor.lever.lock_grace_s.doc',
    defaultMessage:
      'How many seconds a lock is still honoured after the end that it named, for a job that runs a little late.',
  },
  lock_pid_start_slack_s: {
    id: 'supervisor.lever.lock_pid_start_slack_s.doc',
    defaultMessage:
      'A lock’s process is known by its number and its start time. The two clocks may differ by this many seconds before it counts as another process.',
  },
  lock_pending_s: {
    id: 'supervisor.lever.lock_pending_s.doc',
    defaultMessage:
      'When the program that starts a job dies before the job runs, the job’s lock is kept for this many seconds.',
  },
  lock_flock_wait_s: {
    id: 'supervisor.lever.lock_flock_wait_s.doc',
    defaultMessage: 'How many seconds a job waits for the file that guards all locks of a Mac, before it is refused.',
  },
  lock_keeper_tick_s: {
    id: 'supervisor.lever.lock_keeper_tick_s.doc',
    defaultMessage:
      'The engine looks this often, in seconds, whether the program that holds a lock still lives, so that a dead one does not block other jobs.',
  },
  job_exit_poll_s: {
    id: 'supervisor.lever.job_exit_poll_s.doc',
    defaultMessage:
      'The engine looks this often, in seconds, whether a job’s program still runs. An end can go unnoticed for as long.',
  },
  compaction_stall_s: {
    id: 'supervisor.lever.compaction_stall_s.doc',
    defaultMessage:
      'A compaction of a job’s chat that shows no sign of life for this many seconds is cut, and the Dovuziva is told.',
  },
  compaction_steer_cut_s: {
    id: 'supervisor.lever.compaction_steer_cut_s.doc',
    defaultMessage:
      'When the Dovuziva has sent words and the chat is being compacted without a sign of life, they cut the compaction after this many seconds.',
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
    defaultMessage:
      'Macs on which no job is ever placed, by their names. A job that names one of them as its host is refused.',
  },
  place_probe_timeout_s: {
    id: 'supervisor.lever.place_probe_timeout_s.doc',
    defaultMessage: 'A Mac that has not told its free room after this many seconds is left out when a job is placed.',
  },
  size_learn_runs: {
    id: 'supervisor.lever.size_learn_runs.doc',
    defaultMessage:
      'After this many runs of the same kind, a job’s memory is planned by what those runs needed and no longer by what it asks for.',
  },
  node_run_path: {
    id: 'supervisor.lever.node_run_path.doc',
    defaultMessage: 'The program that starts jobs on your Macs when “Where jobs run” is node-run. Give its path.',
  },
  job_launch_timeout_s: {
    id: 'supervisor.lever.job_launch_timeout_s.doc',
    defaultMessage: 'A job that is not running this many seconds after it was handed to its Mac counts as not started.',
  },
  job_timeout_factor: {
    id: 'supervisor.lever.job_timeout_factor.doc',
    defaultMessage: 'A job is stopped when it has taken its planned time multiplied by this.',
  },
  job_default_timeout_s: {
    id: 'supervisor.lever.job_default_timeout_s.doc',
    defaultMessage: 'The time limit, in seconds, of a job that names no planned time.',
  },
  line_tokens: {
    id: 'supervisor.lever.line_tokens.doc',
    defaultMessage: 'The answer that the Dovuziva gets to a steer or a stop is cut to this many tokens.',
  },
  start_tokens: {
    id: 'supervisor.lever.start_tokens.doc',
    defaultMessage: 'The answer that the Dovuziva gets when it starts a session is cut to this many tokens.',
  },
  wake_line_chars: {
    id: 'supervisor.lever.wake_line_chars.doc',
    defaultMessage: 'A line that wakes the Dovuziva is cut to this many characters before its tokens are counted.',
  },
  digest_chars: {
    id: 'supervisor.lever.digest_chars.doc',
    defaultMessage: 'The digest of a job’s events is cut to this many characters before its tokens are counted.',
  },
  status_tokens: {
    id: 'supervisor.lever.status_tokens.doc',
    defaultMessage: 'The most tokens of one job’s line when the Dovuziva asks for the status.',
  },
  wake_tokens: {
    id: 'supervisor.lever.wake_tokens.doc',
    defaultMessage:
      'A line that wakes the Dovuziva is cut to this many tokens, so that being woken takes little of its context.',
  },
  steer_rows_chars: {
    id: 'supervisor.lever.steer_rows_chars.doc',
    defaultMessage:
      "Characters of a checker or judge's defect rows a steer carries to Vesk. A row is never cut: whole rows are dropped from the end and the steer says how many. The first row always goes.",
  },
  digest_tokens: {
    id: 'supervisor.lever.digest_tokens.doc',
    defaultMessage: 'The most tokens of the digest that tells the Dovuziva what happened in a job.',
  },
  tail_tokens: {
    id: 'supervisor.lever.tail_tokens.doc',
    defaultMessage: 'The most tokens of a session’s latest output when the Dovuziva asks to read it.',
  },
  token_margin_pct: {
    id: 'supervisor.lever.token_margin_pct.doc',
    defaultMessage:
      "Token budgets are counted with the o200k tokenizer and multiplied by this percent, because Claude's tokenizer counts more on ids and numbers; this margin has not been measured against Claude's own count yet.",
  },
  turn_quote_chars: {
    id: 'supervisor.lever.turn_quote_chars.doc',
    defaultMessage:
      'How many characters of a session’s last reply are quoted when a turn ended and its job is still open.',
  },
  start_window_app: {
    id: 'supervisor.lever.start_window_app.doc',
    defaultMessage:
      'The app, with its arguments on lines of their own, that shows a session which the Dovuziva started. Left empty, none opens.',
  },
  audit_keep_days: {
    id: 'supervisor.lever.audit_keep_days.doc',
    defaultMessage: 'How many days an audit entry stays in the chain before the engine may archive it.',
  },
  update_ignores_jobs: {
    id: 'supervisor.lever.update_ignores_jobs.doc',
    defaultMessage:
      'Lets the app install an update while jobs are open. They are cut off in the middle, and have to be checked again afterwards.',
  },
  events_page_max: {
    id: 'supervisor.lever.events_page_max.doc',
    defaultMessage: 'The most events one events/list call returns.',
  },
  store_busy_timeout_ms: {
    id: 'supervisor.lever.store_busy_timeout_ms.doc',
    defaultMessage:
      'When another program holds the supervisor’s database, a write waits this many milliseconds before it fails.',
  },
  open_retry_secs: {
    id: 'supervisor.lever.open_retry_secs.doc',
    defaultMessage:
      'When the supervisor’s database cannot be opened, the engine tries again after this many seconds. Until then no job can run.',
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
