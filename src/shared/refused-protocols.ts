/** Handing these to the system could run or show something that a page chose, or whoever wrote a link in it. */
export const REFUSED_EXTERNAL_PROTOCOLS = [
  'file:',
  'javascript:',
  'data:',
  'vbscript:',
  'blob:',
  'about:',
  'chrome:',
  'chrome-extension:',
]
