/**
 * Returns CSS variables for the screens of extensions. MCP apps expect these names, and the values are our own tokens.
 */
const createPrefixedTokens = (start: string, values: Record<string, string>, end = '') =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [`--${start}-${name}${end}`, value]))

export const HOST_BASE_TOKENS: Record<string, string> = {
  '--font-sans': '"Inter", "Inter Variable", system-ui, sans-serif',
  '--font-mono': 'monospace',
  ...createPrefixedTokens('font-weight', { normal: '400', medium: '500', semibold: '600', bold: '700' }),
  ...createPrefixedTokens('font-text', { xs: '0.75rem', sm: '0.875rem', md: '1rem', lg: '1.125rem' }, '-size'),
  ...createPrefixedTokens(
    'font-heading',
    { xs: '1rem', sm: '1.125rem', md: '1.25rem', lg: '1.5rem', xl: '1.875rem', '2xl': '2.25rem', '3xl': '3rem' },
    '-size',
  ),
  ...createPrefixedTokens('font-text', { xs: '1rem', sm: '1.25rem', md: '1.5rem', lg: '1.75rem' }, '-line-height'),
  ...createPrefixedTokens(
    'font-heading',
    { xs: '1.5rem', sm: '1.75rem', md: '1.75rem', lg: '2rem', xl: '2.25rem', '2xl': '2.5rem', '3xl': '3.5rem' },
    '-line-height',
  ),
  ...createPrefixedTokens('border-radius', { xs: '2px', sm: '4px', md: '8px', lg: '12px', xl: '16px', full: '9999px' }),
  '--border-width-regular': '1px',
}

export const HOST_LIGHT_COLORS: Record<string, string> = {
  ...createPrefixedTokens('color-background', {
    primary: '#ffffff',
    secondary: '#f4f6f7',
    tertiary: '#e3e6ea',
    inverse: '#171717',
    ghost: 'transparent',
    info: '#e8eefd',
    danger: '#fdecec',
    success: '#e7f6ec',
    warning: '#fdf3e3',
    disabled: '#f1f3f5',
  }),
  ...createPrefixedTokens('color-text', {
    primary: '#3f434b',
    secondary: '#5a6a7f',
    tertiary: '#667487',
    inverse: '#ffffff',
    ghost: 'transparent',
    info: '#1d4ed8',
    danger: '#c81e1e',
    success: '#15703a',
    warning: '#984606',
    disabled: '#7d8b9e',
  }),
  ...createPrefixedTokens('color-border', {
    primary: '#cbd0d7',
    secondary: '#e3e6ea',
    tertiary: '#f1f3f5',
    inverse: '#262626',
    ghost: 'transparent',
    info: '#93b4fb',
    danger: '#dc2626',
    success: '#15803d',
    warning: '#b45309',
    disabled: '#e3e6ea',
  }),
  ...createPrefixedTokens('color-ring', {
    primary: '#1d4ed8',
    secondary: '#5a6a7f',
    inverse: '#ffffff',
    info: '#1d4ed8',
    danger: '#dc2626',
    success: '#15803d',
    warning: '#b45309',
  }),
  ...createPrefixedTokens('shadow', {
    hairline: '0 0 0 1px rgba(15, 23, 42, 0.08)',
    sm: '0 1px 2px 0 rgba(0, 0, 0, 0.05)',
    md: '0 4px 12px -2px rgba(15, 23, 42, 0.12)',
    lg: '0 12px 32px -8px rgba(15, 23, 42, 0.2)',
  }),
}

export const HOST_DARK_COLORS: Record<string, string> = {
  ...createPrefixedTokens('color-background', {
    primary: '#22252a',
    secondary: '#3f434b',
    tertiary: '#4b515b',
    inverse: '#cbd1d6',
    ghost: 'transparent',
    info: '#1e2f57',
    danger: '#4a1f26',
    success: '#153524',
    warning: '#44300f',
    disabled: '#2a2e34',
  }),
  ...createPrefixedTokens('color-text', {
    primary: '#ffffff',
    secondary: '#cdd5e0',
    tertiary: '#b3bfd1',
    inverse: '#111827',
    ghost: 'transparent',
    info: '#a9c2ff',
    danger: '#ff9b9b',
    success: '#7ee0a2',
    warning: '#fbbf24',
    disabled: '#94a1b5',
  }),
  ...createPrefixedTokens('color-border', {
    primary: '#5a616d',
    secondary: '#464c56',
    tertiary: '#2e3239',
    inverse: '#e6ebf4',
    ghost: 'transparent',
    info: '#5b87f2',
    danger: '#f98080',
    success: '#4ade80',
    warning: '#fbbf24',
    disabled: '#464c56',
  }),
  ...createPrefixedTokens('color-ring', {
    primary: '#60a5fa',
    secondary: '#94a1b5',
    inverse: '#111827',
    info: '#60a5fa',
    danger: '#f98080',
    success: '#4ade80',
    warning: '#fbbf24',
  }),
  ...createPrefixedTokens('shadow', {
    hairline: '0 0 0 1px rgba(255, 255, 255, 0.08)',
    sm: '0 1px 2px 0 rgba(0, 0, 0, 0.2)',
    md: '0 4px 12px -2px rgba(0, 0, 0, 0.4)',
    lg: '0 12px 32px -8px rgba(0, 0, 0, 0.6)',
  }),
}
