import {
  degrees,
  PDFCheckBox,
  PDFDocument,
  PDFDropdown,
  type PDFField,
  PDFOptionList,
  PDFRadioGroup,
  PDFTextField,
} from '@cantoo/pdf-lib'
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import Markdown from 'react-markdown'
import remarkGfm from 'remark-gfm'
import { extractText } from 'unpdf'
import { launchChromium } from '../chromium.ts'

const load = async (data: Uint8Array): Promise<PDFDocument> => {
  try {
    return await PDFDocument.load(data)
  } catch (error) {
    const locked = /encrypted/i.test(String(error))
    throw new Error(locked ? 'This PDF is protected by a password.' : 'This is no PDF that can be read.')
  }
}

export async function readPdf(data: Uint8Array): Promise<string> {
  const document = await load(data)
  const fields = document.getForm().getFields()
  const lines = fields.map((field) => `- ${field.getName()}: ${valueIn(field)}`)
  const { text } = await extractText(data, { mergePages: false })
  return [
    ...text.map((page, i) => `## Page ${i + 1}\n\n${page.trim() || 'This page has no text; it may be a picture.'}`),
    ...(lines.length > 0 ? [`## Form fields\n\n${lines.join('\n')}`] : []),
  ].join('\n\n')
}

function valueIn(field: PDFField): string {
  if (field instanceof PDFTextField) return field.getText() ?? ''
  if (field instanceof PDFCheckBox) return String(field.isChecked())
  if (field instanceof PDFRadioGroup) return `${field.getSelected() ?? ''} (one of ${field.getOptions().join(', ')})`
  if (field instanceof PDFDropdown || field instanceof PDFOptionList)
    return `${field.getSelected().join(', ')} (of ${field.getOptions().join(', ')})`
  return ''
}

const STYLE = `
  @page { size: A4; margin: 22mm 20mm }
  body { font: 10.5pt/1.55 Inter, Calibri, "Helvetica Neue", Arial, sans-serif; color: #0f172a; margin: 0 }
  h1, h2, h3, h4, h5, h6 { line-height: 1.25; margin: 1.6em 0 .5em; break-after: avoid }
  h1 { font-size: 21pt; margin-top: 0 } h2 { font-size: 15pt } h3 { font-size: 12.5pt } h4, h5, h6 { font-size: 10.5pt }
  p, ul, ol, table, pre, blockquote { margin: 0 0 .9em } li { margin: .2em 0 } li > ul, li > ol { margin-bottom: 0 } a { color: #1d4ed8 }
  code, pre { font-family: "JetBrains Mono", Consolas, monospace; font-size: 9pt }
  pre { background: #f1f5f9; padding: 9pt 11pt; border-radius: 5pt; white-space: pre-wrap; break-inside: avoid }
  blockquote { border-left: 2.5pt solid #cbd5e1; padding-left: 11pt; color: #5a6a7f }
  table { border-collapse: collapse; width: 100% } tr { break-inside: avoid } thead { display: table-header-group }
  th, td { border: .6pt solid #cbd5e1; padding: 4pt 7pt; text-align: left; vertical-align: top } th { background: #f1f5f9 }
  hr { border: 0; border-top: .8pt solid #cbd5e1; margin: 1.6em 0 }`

/** Runs in the page. A letter that no font has is drawn as the same box as a code that will never be a letter. */
function lettersWithoutFont(): string[] {
  const pen = new OffscreenCanvas(48, 48).getContext('2d', { willReadFrequently: true })!
  pen.font = `24px ${getComputedStyle(document.body).fontFamily}`
  const drawn = (letter: string) => {
    pen.clearRect(0, 0, 48, 48)
    pen.fillText(letter, 12, 32)
    return pen.getImageData(0, 0, 48, 48).data
  }
  const box = drawn('\u{10FFFF}')
  const letters = new Set(document.body.textContent.replace(/[\s\p{Cf}\p{Default_Ignorable_Code_Point}]/gu, ''))
  return [...letters].filter((letter) => drawn(letter).every((value, i) => value === box[i]))
}

const NAMED_LETTERS = 12

function refuseUnset(letters: string[], reason: string, advice: string): void {
  if (letters.length === 0) return
  const code = (letter: string) => letter.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')
  const named = letters.slice(0, NAMED_LETTERS).map((letter) => `${letter} (U+${code(letter)})`)
  const more = letters.length > NAMED_LETTERS ? ` and ${letters.length - NAMED_LETTERS} more` : ''
  throw new Error(
    `Nothing was saved: these letters could not be set, since ${reason}: ${named.join(', ')}${more}. ${advice}`,
  )
}

/** The browser sets the text, in every script that this computer has a font for. It gets no network and runs no code. */
export async function markdownToPdf(markdown: string): Promise<Uint8Array> {
  const printable = markdown.replace(/[^\P{Cc}\t\n\r]/gu, '')
  const text = createElement(Markdown, { remarkPlugins: [remarkGfm], disallowedElements: ['img'] }, printable)
  const browser = await launchChromium()
  try {
    const page = await browser.newPage()
    await page.setJavaScriptEnabled(false)
    await page.setOfflineMode(true)
    await page.setContent(`<!doctype html><meta charset="utf-8"><style>${STYLE}</style>${renderToStaticMarkup(text)}`)
    refuseUnset(
      await page.evaluate(lettersWithoutFont),
      'no font on this computer has them',
      'Install a font that has them, leave them out, or write a .docx file.',
    )
    return await page.pdf({ preferCSSPageSize: true, printBackground: true })
  } finally {
    await browser.close()
  }
}

export interface PageChoice {
  data: Uint8Array
  /** Such as "1-3, 5, 9-7"; without it, every page. */
  pages?: string
  rotate?: number
}

/** The numbers of the chosen pages, counted from 0. */
export function pageNumbers(choice: string | undefined, count: number): number[] {
  if (!choice?.trim()) return Array.from({ length: count }, (_, i) => i)
  return choice.split(',').flatMap((part) => {
    const [, first, last] = /^\s*(\d+)\s*(?:-\s*(\d+)\s*)?$/.exec(part) ?? []
    const [from, to] = [Number(first), Number(last ?? first)]
    if (!first || from < 1 || to < 1 || from > count || to > count)
      throw new Error(`"${part.trim()}" names no pages of a document with ${count}. Write them like 1-3, 5`)
    return Array.from({ length: Math.abs(to - from) + 1 }, (_, i) => (from <= to ? from + i : from - i) - 1)
  })
}

export async function arrangePages(choices: PageChoice[]): Promise<Uint8Array> {
  const made = await PDFDocument.create()
  for (const { data, pages, rotate = 0 } of choices) {
    const source = await load(data)
    for (const page of await made.copyPages(source, pageNumbers(pages, source.getPageCount()))) {
      page.setRotation(degrees((page.getRotation().angle + rotate) % 360))
      made.addPage(page)
    }
  }
  return made.save()
}

export async function fillForm(data: Uint8Array, values: Record<string, string | boolean>): Promise<Uint8Array> {
  const document = await load(data)
  const form = document.getForm()
  const known = new Set(form.getDefaultFont().getCharacterSet())
  /** The font with which fields are drawn puts a question mark in the place of a letter that it lacks. */
  const drawable = (value: string | boolean) => {
    const letters = [...new Set(String(value).replace(/[\t\r\n]/g, ''))]
    refuseUnset(
      letters.filter((letter) => !known.has(letter.codePointAt(0)!)),
      'the font for forms has only those of Western Europe',
      'Write the value without them, or fill in that field in a PDF reader.',
    )
    return String(value)
  }
  for (const [name, value] of Object.entries(values)) {
    const field = form.getFieldMaybe(name)
    if (!field) {
      const names = form.getFields().map((other) => other.getName())
      throw new Error(
        names.length > 0 ? `There is no field "${name}". The fields: ${names.join(', ')}` : 'This PDF has no form.',
      )
    }
    if (field instanceof PDFCheckBox) {
      if (value === true || value === 'true') field.check()
      else field.uncheck()
    } else if (field instanceof PDFTextField) field.setText(drawable(value))
    else if (field instanceof PDFDropdown || field instanceof PDFOptionList) field.select(drawable(value))
    else if (field instanceof PDFRadioGroup) field.select(String(value))
    else throw new Error(`The field "${name}" cannot be filled in.`)
  }
  return document.save()
}
