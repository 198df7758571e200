/**
 * Never pass links with these protocols to the operating system. They could run or show something that was chosen by a
 * page, or by the author of a link on that page.
 */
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
