/** Runs inside the page: the text that a person would read there, as Markdown. It can use nothing from outside itself. */
export function pageMarkdown(): string {
  // An aside within the text is a part of it, such as a warning; one beside it leads elsewhere. Some headings are
  // buttons that open what stands below.
  const skipped =
    'script,style,noscript,template,svg,canvas,iframe,nav,footer,aside:not(main *,[role="main"] *,article *),dialog,button:not(h1 *,h2 *,h3 *,h4 *,h5 *,h6 *),select,input,textarea,[hidden],[aria-hidden="true"]'
  const isSkipped = (element: Element) => {
    if (element.matches(skipped)) return true
    const { display, visibility } = getComputedStyle(element)
    return display === 'none' || visibility === 'hidden'
  }
  const isInline = (element: Element) => /^(inline|contents|ruby)/.test(getComputedStyle(element).display)
  const wrapped = (text: string, mark: string) => text.replace(/\S(.*\S)?/s, `${mark}$&${mark}`)
  const struck = new Map<Element, boolean>()
  /** The line through a box goes through all that flows in it. */
  const isStruck = (element: Element | null): boolean => {
    if (!element) return false
    const known = struck.get(element)
    if (known !== undefined) return known
    const { textDecorationLine, display, float, position } = getComputedStyle(element)
    const isApart = /^inline-/.test(display) || float !== 'none' || /absolute|fixed/.test(position)
    const found = textDecorationLine.includes('line-through') || (!isApart && isStruck(element.parentElement))
    struck.set(element, found)
    return found
  }

  const inline = (node: Node): string => {
    if (node instanceof Text) {
      const text = node.data.replace(/\s+/g, ' ')
      // An old price would read like the one that holds.
      return isStruck(node.parentElement) ? wrapped(text, '~~') : text
    }
    if (!(node instanceof Element) || isSkipped(node)) return ''
    const text = Array.from(node.childNodes, inline).join('').replaceAll('~~~~', '')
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
      case 'sup':
      case 'sub':
        // A price with the mark of a footnote would be another price.
        return /^\s*[-+−]?\d+\s*$/.test(text) ? `<${node.localName}>${text.trim()}</${node.localName}>` : text
      case 'a': {
        const { href } = node as HTMLAnchorElement
        return /^https?:/.test(href) && text.trim() ? `[${text.trim()}](${href})` : text
      }
    }
    return text
  }

  let parts: string[] = []
  const add = (text: string) => {
    if (text.trim()) parts.push(text)
  }
  /** What stands in one line there, though it may have blocks of its own here. */
  const lineOf = (nodes: Node[]) => {
    const flow = (node: Node): string =>
      node instanceof Element && !isSkipped(node) && !isInline(node)
        ? ` ${Array.from(node.childNodes, flow).join('')} `
        : inline(node)
    return nodes.map(flow).join('').replace(/\s+/g, ' ').trim()
  }
  const listItems = (list: Element, depth: number): string[] =>
    Array.from(list.children).flatMap((item, place) => {
      if (isSkipped(item)) return []
      const nested = Array.from(item.children).filter((child) => child.matches('ul,ol'))
      const own = Array.from(item.childNodes).filter((child) => !nested.includes(child as Element))
      const text = lineOf(own)
      const mark = list instanceof HTMLOListElement ? `${list.start + place}.` : '-'
      return [
        ...(text ? [`${'  '.repeat(depth)}${mark} ${text}`] : []),
        ...nested.flatMap((child) => listItems(child, depth + 1)),
      ]
    })
  const tableRows = (table: HTMLTableElement) => {
    const grid: string[][] = Array.from(table.rows, () => [])
    // A cell that spans others stands in the first of them, and leaves the rest empty: each value keeps its column.
    Array.from(table.rows).forEach((row, y) => {
      let x = 0
      for (const cell of row.cells) {
        while (grid[y]![x] !== undefined) x++
        const height = cell.rowSpan || table.rows.length
        for (let below = y; below < Math.min(y + height, grid.length); below++)
          for (let right = x; right < x + cell.colSpan; right++) grid[below]![right] = ''
        grid[y]![x] = lineOf([...cell.childNodes]).replaceAll('|', '\\|')
      }
    })
    const shown = grid.filter((cells, y) => !isSkipped(table.rows[y]!) && cells.some((text) => text))
    const width = shown.reduce((most, cells) => Math.max(most, cells.length), 0)
    const line = (cells: string[]) => `| ${Array.from({ length: width }, (_, x) => cells[x] ?? '').join(' | ')} |`
    const [head, ...rest] = shown
    if (!head) return ''
    return [line(head), line(head.map(() => '---')), ...rest.map(line)].join('\n')
  }
  /** Old pages lay themselves out with tables. */
  const holdsData = (table: HTMLTableElement) => {
    if (table.matches('[role="presentation"],[role="none"]') || table.querySelector('table')) return false
    const isGrid = table.rows.length > 1 && Array.from(table.rows).some((row) => row.cells.length > 1)
    return (
      table.querySelector('th,caption,thead') !== null || (isGrid && !table.querySelector('form,pre,section,h1,h2,h3'))
    )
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
      else if (child instanceof HTMLTableElement && holdsData(child)) {
        if (child.caption) add(lineOf([child.caption]))
        add(tableRows(child))
      } else visit(child)
    }
    flush()
  }

  const read = (root: Element) => {
    parts = []
    visit(root)
    return parts.join('\n\n')
  }
  const only = (selector: string) => {
    const found = Array.from(document.querySelectorAll(selector)).filter((element) => !isSkipped(element))
    return found.length === 1 ? read(found[0]!) : ''
  }
  const main = only('main,[role="main"]')
  if (main) return main
  // One article may be the page's text, or a comment below it.
  const whole = read(document.body)
  const article = only('article')
  return article.length > whole.length / 2 ? article : whole
}
