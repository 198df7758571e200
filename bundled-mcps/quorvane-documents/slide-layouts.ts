import type { Element } from '@xmldom/xmldom'
import { allOf, childOf, elementsOf, escapeXml, type OfficePackage } from './office-package.ts'
import { isTitle, typeOf } from './read-slides.ts'

export interface Box {
  x: number
  y: number
  width: number
  height: number
}

export interface Layout {
  part: string
  type: string | null
  /** The placeholders that a slide fills. */
  title: Element | undefined
  body: Element | undefined
  /** Where the text stands, when the layout or its master says so. */
  area: Box | undefined
  /** What the names of colours mean on its slides. */
  colours: string
  /** The colour of its text, which can be read on its background. In percent, less lets that through. */
  colour: (strength?: number) => string
  /** Some programs keep no styles, and give each text its own colour and marks. */
  hasStyles: boolean
  /** The colours of such texts. */
  unstyled: { title?: string; body?: string }
}

export function readLayout(pack: OfficePackage, part: string): Layout {
  const root = pack.xml(part).documentElement!
  const placeholders = allOf(root, 'ph')
  const body = placeholders.find((element) => [undefined, 'body', 'obj', 'subTitle'].includes(typeOf(element)))
  const master = pack.related(part, 'slideMaster')
  const above = master && pack.has(master) ? pack.xml(master).documentElement! : undefined
  const aboveBody = above && allOf(above, 'ph').find((element) => typeOf(element) === 'body')
  const [shape, aboveShape] = [shapeOf(body), shapeOf(aboveBody)]
  const styles = [
    ...[shape, aboveShape].map((one) => childOf(childOf(one, 'txBody'), 'lstStyle')),
    childOf(childOf(above, 'txStyles'), 'bodyStyle'),
  ]
  const [styled] = styles
    .map((style) => childOf(childOf(childOf(style, 'lvl1pPr'), 'defRPr'), 'solidFill'))
    .filter((found) => found !== undefined)
  const title = placeholders.find(isTitle)
  const hasStyles = styled !== undefined || childOf(above, 'txStyles') !== undefined
  const writtenIn = (...shapes: (Element | undefined)[]) => (hasStyles ? undefined : fillWritten(shapes))
  const inBody = writtenIn(shape, aboveShape)
  const inTitle = writtenIn(shapeOf(title), shapeOf(above && allOf(above, 'ph').find(isTitle)))
  const fill = styled ?? inBody
  const [named] = fill ? elementsOf(fill) : []
  const own = childOf(childOf(root, 'clrMapOvr'), 'overrideClrMapping')
  return {
    part,
    type: root.getAttribute('type'),
    title,
    body,
    area: body && (areaOf(shape) ?? areaOf(aboveShape)),
    colours: own ? copyOf(own) : '<a:masterClrMapping/>',
    colour: (strength = 100) => {
      const alpha = strength < 100 ? `<a:alpha val="${strength * 1000}"/>` : ''
      return named?.hasAttribute('val') ? copyOf(named, alpha) : `<a:schemeClr val="tx1">${alpha}</a:schemeClr>`
    },
    hasStyles,
    unstyled: { title: inTitle && copyOf(inTitle), body: inBody && copyOf(inBody) },
  }
}

/** The colour in which the first coloured text of some shapes is written. */
const fillWritten = (shapes: (Element | undefined)[]): Element | undefined =>
  shapes
    .flatMap((shape) => (shape ? ['rPr', 'endParaRPr'].flatMap((name) => allOf(shape, name)) : []))
    .map((look) => childOf(look, 'solidFill'))
    .find((found) => found !== undefined)

const shapeOf = (placeholder: Element | undefined) =>
  placeholder?.parentNode?.parentNode?.parentNode as Element | undefined

function areaOf(shape: Element | undefined): Box | undefined {
  const place = childOf(childOf(shape, 'spPr'), 'xfrm')
  const [from, size] = [childOf(place, 'off'), childOf(place, 'ext')]
  const [x, y, width, height] = [
    from?.getAttribute('x'),
    from?.getAttribute('y'),
    size?.getAttribute('cx'),
    size?.getAttribute('cy'),
  ].map(Number)
  return width && height ? { x: x!, y: y!, width, height } : undefined
}

/** Colours have attributes and children without a namespace of their own. */
const copyOf = (element: Element, more = ''): string => {
  const attributes = Array.from(element.attributes)
    .filter(({ name }) => !name.startsWith('xmlns'))
    .map(({ name, value }) => ` ${name}="${escapeXml(value)}"`)
  const children = elementsOf(element).map((child) => copyOf(child))
  return `<a:${element.localName}${attributes.join('')}>${children.join('')}${more}</a:${element.localName}>`
}
