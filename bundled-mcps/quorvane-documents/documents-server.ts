import { existsSync } from 'node:fs'
import { extname } from 'node:path'
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { z } from 'zod'
import { readForeignFile } from '../../src/main/files/guarded-read.ts'
import { writeFileSafely } from '../../src/main/files/safe-write.ts'
import { partOf, textResult } from '../serve.ts'
import { newName, newPath, path, placeOf } from './document-paths.ts'
import { parseMarkdown } from './markdown.ts'
import { OfficePackage } from './office-package.ts'
import { arrangePages, fillForm, markdownToPdf, readPdf } from './pdf.ts'
import { replaceText } from './replace-text.ts'
import { addSlides, emptyPresentation, readSlides, slidesFromBlocks } from './slides.ts'
import { addToWord, emptyWord, readWord } from './word.ts'
import { emptyWorkbook, readWorkbook, writeCells } from './workbook.ts'

/** Larger documents fill the memory. */
const LARGEST_FILE = 500 * 2 ** 20

type Kind = 'docx' | 'xlsx' | 'pptx' | 'pdf'

function kindOf<K extends Kind>(file: string, allowed: K[]): K {
  const ending = extname(file).slice(1).toLowerCase()
  const kind = allowed.find((known) => known === ending)
  if (!kind) throw new Error(`${file} does not end in ${allowed.map((known) => `.${known}`).join(' or ')}.`)
  return kind
}

function read(file: string): Uint8Array {
  try {
    return new Uint8Array(readForeignFile(file, LARGEST_FILE))
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    throw new Error(code === 'ENOENT' ? `There is no file ${file}.` : message)
  }
}

function refuseToReplace(file: string, overwrite: boolean): void {
  if (!overwrite && existsSync(file)) throw new Error(`${file} exists already. Set overwrite to replace it.`)
}

function save(file: string, data: Uint8Array) {
  writeFileSafely(file, data)
  return textResult(`Saved ${file}`)
}

const content = z
  .string()
  .min(1)
  .describe('The text as Markdown. In a presentation every heading of level 1 or 2 begins a slide')
const overwrite = z.boolean().default(false).describe('Replace a file that exists already')
const changesFiles = { readOnlyHint: false, openWorldHint: false }

export function createDocumentsServer(outputDir = process.env.DOC_OUTPUT_DIR): McpServer {
  const server = new McpServer({ name: 'quorvane-documents', version: '1.0.0' })

  server.registerTool(
    'read_document',
    {
      title: 'Read a document',
      description: 'Gives the text of a PDF, Word, Excel or PowerPoint file as Markdown, with the fields of PDF forms.',
      inputSchema: {
        path: path.describe('The .pdf, .docx, .xlsx or .pptx file'),
        sheet: z.string().optional().describe('The only sheet of a workbook to read'),
        from: z.int().min(0).default(0).describe('For a long document: the character at which to go on'),
      },
      annotations: { readOnlyHint: true, openWorldHint: false },
    },
    async ({ path, sheet, from }) => {
      const kind = kindOf(path, ['pdf', 'docx', 'xlsx', 'pptx'])
      const data = read(path)
      if (kind === 'pdf') return textResult(partOf(await readPdf(data), from))
      const pack = OfficePackage.read(data)
      const text = { docx: readWord, pptx: readSlides, xlsx: () => readWorkbook(pack, sheet) }[kind](pack)
      return textResult(partOf(text || 'This document holds no text.', from))
    },
  )

  server.registerTool(
    'create_document',
    {
      title: 'Create a document',
      description: 'Writes a new Word, PDF or PowerPoint file from Markdown.',
      inputSchema: {
        path: newPath('new .docx, .pdf or .pptx'),
        name: newName('.docx, .pdf or .pptx'),
        content,
        overwrite,
      },
      annotations: changesFiles,
    },
    async ({ content, overwrite, ...wanted }) => {
      const path = placeOf(wanted, 'docx', outputDir)
      const kind = kindOf(path, ['docx', 'pdf', 'pptx'])
      refuseToReplace(path, overwrite)
      if (kind === 'pdf') return save(path, await markdownToPdf(content))
      const pack = kind === 'docx' ? emptyWord() : emptyPresentation()
      addBlocks(pack, kind, content)
      return save(path, pack.toBytes())
    },
  )

  server.registerTool(
    'add_to_document',
    {
      title: 'Add to a document',
      description: 'Adds Markdown at the end of a Word, PDF or PowerPoint file, in its own styles where it has them.',
      inputSchema: { path: path.describe('The .docx, .pdf or .pptx file'), content },
      annotations: changesFiles,
    },
    async ({ path, content }) => {
      const kind = kindOf(path, ['docx', 'pdf', 'pptx'])
      const data = read(path)
      if (kind === 'pdf') return save(path, await arrangePages([{ data }, { data: await markdownToPdf(content) }]))
      const pack = OfficePackage.read(data)
      addBlocks(pack, kind, content)
      return save(path, pack.toBytes())
    },
  )

  server.registerTool(
    'replace_text',
    {
      title: 'Replace text in a document',
      description: 'Replaces texts in a Word or PowerPoint file and keeps how they look.',
      inputSchema: {
        path: path.describe('The .docx or .pptx file'),
        replacements: z
          .array(
            z.object({
              find: z.string().min(1).describe('The exact text, within one paragraph'),
              replace: z.string().regex(/^[^\r\n]*$/, 'A replacement has one line'),
            }),
          )
          .min(1),
      },
      annotations: changesFiles,
    },
    ({ path, replacements }) => {
      kindOf(path, ['docx', 'pptx'])
      const pack = OfficePackage.read(read(path))
      const counts = replaceText(pack, replacements)
      const missing = replacements.filter((_, i) => counts[i] === 0).map(({ find }) => `"${find}"`)
      if (missing.length > 0) throw new Error(`Nothing was changed: ${missing.join(', ')} was not found.`)
      writeFileSafely(path, pack.toBytes())
      return textResult(`Saved ${path} with ${counts.reduce((sum, count) => sum + count)} changes`)
    },
  )

  server.registerTool(
    'write_cells',
    {
      title: 'Write cells of a workbook',
      description: 'Writes rows of values into an Excel file. A file or a sheet that is not there yet is created.',
      inputSchema: {
        path: newPath('.xlsx'),
        name: newName('.xlsx'),
        writes: z
          .array(
            z.object({
              sheet: z.string().describe('The name of the sheet'),
              cell: z.string().default('A1').describe('Where the first value goes'),
              rows: z
                .array(z.array(z.union([z.string(), z.number(), z.boolean(), z.null()])))
                .describe('Texts that begin with = are formulas; null empties a cell'),
            }),
          )
          .min(1),
      },
      annotations: changesFiles,
    },
    ({ writes, ...wanted }) => {
      const path = placeOf(wanted, 'xlsx', outputDir)
      kindOf(path, ['xlsx'])
      const pack = existsSync(path) ? OfficePackage.read(read(path)) : emptyWorkbook()
      for (const { sheet, cell, rows } of writes) writeCells(pack, sheet, cell, rows)
      return save(path, pack.toBytes())
    },
  )

  server.registerTool(
    'arrange_pdf',
    {
      title: 'Arrange PDF pages',
      description: 'Joins, splits, reorders or turns PDF pages: the new file gets the chosen pages in their order.',
      inputSchema: {
        output: newPath('new .pdf'),
        name: newName('.pdf'),
        pages: z
          .array(
            z.object({
              path: path.describe('A .pdf file to take pages from'),
              pages: z.string().optional().describe('Such as 1-3, 5; without it, all'),
              rotate: z.union([z.literal(0), z.literal(90), z.literal(180), z.literal(270)]).default(0),
            }),
          )
          .min(1),
        overwrite,
      },
      annotations: changesFiles,
    },
    async ({ output: path, name, pages, overwrite }) => {
      const output = placeOf({ path, name }, 'pdf', outputDir)
      for (const file of [output, ...pages.map(({ path }) => path)]) kindOf(file, ['pdf'])
      refuseToReplace(output, overwrite)
      return save(output, await arrangePages(pages.map(({ path, ...choice }) => ({ ...choice, data: read(path) }))))
    },
  )

  server.registerTool(
    'fill_pdf_form',
    {
      title: 'Fill in a PDF form',
      description: 'Fills in fields of a PDF form; read_document lists them.',
      inputSchema: {
        path: path.describe('The .pdf file'),
        fields: z
          .record(z.string(), z.union([z.string(), z.boolean()]))
          .describe('Values by the names of their fields'),
      },
      annotations: changesFiles,
    },
    async ({ path, fields }) => {
      kindOf(path, ['pdf'])
      return save(path, await fillForm(read(path), fields))
    },
  )

  return server
}

function addBlocks(pack: OfficePackage, kind: 'docx' | 'pptx', markdown: string): void {
  const blocks = parseMarkdown(markdown)
  if (kind === 'docx') addToWord(pack, blocks)
  else addSlides(pack, slidesFromBlocks(blocks))
}
