export const displayName = 'Vesk'
