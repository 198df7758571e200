/**
 * Sound and film of a private scheme are played from this computer's http, since Chromium seeks in nothing else. So an
 * inline frame whose policy allows media of such a scheme has to allow that place too.
 */
export function allowPrivateMedia(schemes: readonly string[]): void {
  const widened = (page: string) =>
    page.replace(/media-src [^;"]*/, (rule) =>
      schemes.some((scheme) => rule.includes(` ${scheme}:`)) ? `${rule} http://127.0.0.1:*` : rule,
    )
  const { setAttribute } = Element.prototype
  HTMLIFrameElement.prototype.setAttribute = function (name, value) {
    setAttribute.call(this, name, name.toLowerCase() === 'srcdoc' ? widened(String(value)) : value)
  }
}
