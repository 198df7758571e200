/** Runs inside the page: the text that a person would read there, as Markdown. It can use nothing from outside itself. */
export function pageMarkdown(): string {
  const skipped =
    'script,style,noscript,template,svg,canvas,iframe,nav,footer,aside,dialog,button,select,input,textarea,[hidden],[aria-hidden="true"]'
  const isSkipped = (element: Element) => {
    if (element.matches(skipped)) return true
    const { display, visibility } = getComputedStyle(element)
    return display === 'none' || visibility === 'hidden'
  }
  const isInline = (element: Element) => /^(inline|contents|ruby)/.test(getComputedStyle(element).display)
  const wrapped = (text: string, mark: string) => text.replace(/\S(.*\S)?/s, `${mark}$&${mark}`)

  const inline = (node: Node): string => {
    if (node instanceof Text) return node.data.replace(/\s+/g, ' ')
    if (!(node instanceof Element) || isSkipped(node)) return ''
    const text = Array.from(node.childNodes, inline).join('')
    switch (node.localName) {
      case 'br':
        return '\n'
      case 'strong':
      case 'b':
        return wrapped(text, '**')
      case 'em':
      case 'i':
        return wrapped(text, '*')
      case 'code':
        return wrapped(text, '`')
      case 'a': {
        const { href } = node as HTMLAnchorElement
        return /^https?:/.test(href) && text.trim() ? `[${text.trim()}](${href})` : text
      }
    }
    return text
  }

  const parts: string[] = []
  const add = (text: string) => {
    if (text.trim()) parts.push(text)
  }
  const listItems = (list: Element, depth: number): string[] =>
    Array.from(list.children).flatMap((item, place) => {
      if (isSkipped(item)) return []
      const nested = Array.from(item.children).filter((child) => child.matches('ul,ol'))
      const own = Array.from(item.childNodes).filter((child) => !nested.includes(child as Element))
      const text = own.map(inline).join(' ').replace(/\s+/g, ' ').trim()
      const mark = list.localName === 'ol' ? `${place + 1}.` : '-'
      return [
        ...(text ? [`${'  '.repeat(depth)}${mark} ${text}`] : []),
        ...nested.flatMap((child) => listItems(child, depth + 1)),
      ]
    })
  const tableRows = (table: HTMLTableElement) => {
    const rows = Array.from(table.rows, (row) =>
      Array.from(row.cells, (cell) => inline(cell).replace(/\s+/g, ' ').replaceAll('|', '\\|').trim()),
    )
    const line = (cells: string[]) => `| ${cells.join(' | ')} |`
    const [head = [], ...rest] = rows
    return [line(head), line(head.map(() => '---')), ...rest.map(line)].join('\n')
  }

  const visit = (parent: Element) => {
    let run = ''
    const flush = () => {
      add(run.replace(/[ \t]*\n[ \t]*/g, '\n').trim())
      run = ''
    }
    for (const child of parent.childNodes) {
      if (!(child instanceof Element)) {
        run += inline(child)
        continue
      }
      if (isSkipped(child)) continue
      const heading = /^h([1-6])$/.exec(child.localName)
      const isBlock = !isInline(child) || child.querySelector('p,div,h1,h2,h3,ul,ol,table,pre')
      if (!isBlock) {
        run += inline(child)
        continue
      }
      flush()
      if (heading) add(`${'#'.repeat(Number(heading[1]))} ${inline(child).replace(/\s+/g, ' ').trim()}`)
      else if (child.localName === 'pre') add(`\`\`\`\n${child.textContent?.trimEnd()}\n\`\`\``)
      else if (child.matches('ul,ol')) add(listItems(child, 0).join('\n'))
      // Old pages lay themselves out with tables; only one without further blocks inside holds data.
      else if (child instanceof HTMLTableElement && !child.querySelector('table,p,div,ul,h1,h2,h3'))
        add(tableRows(child))
      else visit(child)
    }
    flush()
  }

  const lengthOf = (element: Element) => element.textContent?.length ?? 0
  const mains = Array.from(document.querySelectorAll('main,article,[role="main"]')).filter((main) => !isSkipped(main))
  const main = mains.sort((a, b) => lengthOf(b) - lengthOf(a))[0]
  visit(main ?? document.body)
  if (parts.length === 0 && main) visit(document.body)
  return parts.join('\n\n')
}
