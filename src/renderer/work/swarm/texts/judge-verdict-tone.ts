export const judgeVerdictTone = (status: string) => (status === '' || status === 'ok' ? 'good' : 'warn')
