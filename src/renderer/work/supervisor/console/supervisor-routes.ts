export const SUPERVISOR_ROUTES = {
  jobs: '/supervisor',
  rules: '/supervisor/rules',
  audit: '/supervisor/audit',
}
export type SupervisorTab = keyof typeof SUPERVISOR_ROUTES

/** The jobs, with one of them in focus. */
export const jobPath = (jobId: string) => `${SUPERVISOR_ROUTES.jobs}?job=${encodeURIComponent(jobId)}`
