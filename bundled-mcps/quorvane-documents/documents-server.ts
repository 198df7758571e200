import { extname } from 'node:path'
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { z } from 'zod'
import { partOf, textResult } from '../serve.ts'
import { newName, newPath, path, placeOf } from './document-paths.ts'
import { parseMarkdown } from './markdown.ts'
import { emptyPresentation } from './new-presentation.ts'
import { OfficePackage } from './office-package.ts'
import { readPdf } from './pdf.ts'
import { fillForm } from './pdf-form.ts'
import { markdownToPdf } from './pdf-from-markdown.ts'
import { appendPages, arrangePages } from './pdf-pages.ts'
import { readSlides } from './read-slides.ts'
import { readWord } from './read-word.ts'
import { replaceText } from './replace-text.ts'
import { changeFile, makeFile, readDocumentFile } from './save-file.ts'
import { addSlides, slidesFromBlocks } from './slides.ts'
import { addToWord, emptyWord } from './word.ts'
import { emptyWorkbook, readWorkbook } from './workbook.ts'
import { writeCells } from './write-cells.ts'

type Kind = 'docx' | 'xlsx' | 'pptx' | 'pdf'

function kindOf<K extends Kind>(file: string, allowed: K[]): K {
  const ending = extname(file).slice(1).toLowerCase()
  const kind = allowed.find((known) => known === ending)
  if (!kind) throw new Error(`${file} does not end in ${allowed.map((known) => `.${known}`).join(' or ')}.`)
  return kind
}

/** The remarks say what of the wish is not in the file. */
const saved = (file: string, remarks: string[] = []) => textResult([`Saved ${file}`, ...remarks].join('\n\n'))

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
        row: z.int().min(1).optional().describe('For a long sheet: the row at which to go on'),
        from: z.int().min(0).default(0).describe('For a long document: the character at which to go on'),
      },
      annotations: { readOnlyHint: true, openWorldHint: false },
    },
    async ({ path, sheet, row, from }) => {
      const kind = kindOf(path, ['pdf', 'docx', 'xlsx', 'pptx'])
      const data = readDocumentFile(path)
      if (kind === 'pdf') return textResult(partOf(await readPdf(data), from))
      if (kind === 'xlsx') return textResult(await readWorkbook(data, { sheet, row, from }))
      const text = { docx: readWord, pptx: readSlides }[kind](OfficePackage.read(data))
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
      let remarks: string[] = []
      const make = async (path: string) => {
        const kind = kindOf(path, ['docx', 'pdf', 'pptx'])
        if (kind === 'pdf') {
          const made = await markdownToPdf(content, path)
          remarks = made.remarks
          return made.data
        }
        const pack = kind === 'docx' ? emptyWord() : emptyPresentation()
        remarks = addBlocks(pack, kind, content, path)
        return pack.toBytes()
      }
      const file = await makeFile(() => placeOf(wanted, 'docx', outputDir), make, { overwrite })
      return saved(file, remarks)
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
      const addition = kind === 'pdf' && (await markdownToPdf(content, path))
      let remarks: string[] = []
      await changeFile(path, async (data) => {
        if (addition) {
          const made = await appendPages(data, addition.data)
          remarks = [...addition.remarks, ...made.remarks]
          return made.data
        }
        const pack = OfficePackage.read(data)
        remarks = addBlocks(pack, kind as 'docx' | 'pptx', content, path)
        return pack.toBytes()
      })
      return saved(path, remarks)
    },
  )

  server.registerTool(
    'replace_text',
    {
      title: 'Replace text in a document',
      description:
        'Replaces texts in a Word or PowerPoint file and keeps how they look. All are found in the text as it was, so that two can change places.',
      inputSchema: {
        path: path.describe('The .docx or .pptx file'),
        replacements: z
          .array(
            z.object({
              find: z.string().min(1).describe('The exact text, within one paragraph and without the numbers of lists'),
              replace: z.string().regex(/^[^\r\n]*$/, 'A replacement has one line'),
            }),
          )
          .min(1),
      },
      annotations: changesFiles,
    },
    async ({ path, replacements }) => {
      kindOf(path, ['docx', 'pptx'])
      let answer: string[] = []
      await changeFile(path, (data) => {
        const pack = OfficePackage.read(data)
        const { changes, remarks } = replaceText(pack, replacements)
        answer = [`Saved ${path} with ${changes} changes`, ...remarks]
        return pack.toBytes()
      })
      return textResult(answer.join('\n\n'))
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
                .describe(
                  'Texts that begin with = are formulas, null empties a cell. Dates, times, percentages and sums of money are texts in the form in which read_document shows them',
                ),
            }),
          )
          .min(1),
      },
      annotations: changesFiles,
    },
    async ({ writes, ...wanted }) => {
      let remarks: string[] = []
      const write = async (present: Uint8Array) => {
        const changed = await writeCells(present, writes)
        remarks = changed.remarks
        return changed.data
      }
      const empty = () => emptyWorkbook().toBytes()
      const place = () => placeOf(wanted, 'xlsx', outputDir)
      if (!wanted.path && !wanted.name) {
        const path = await makeFile(place, () => write(empty()), { overwrite: false })
        return saved(path, remarks)
      }
      const path = place()
      kindOf(path, ['xlsx'])
      await changeFile(path, write, empty)
      return saved(path, remarks)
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
      let remarks: string[] = []
      const make = async (output: string) => {
        for (const file of [output, ...pages.map(({ path }) => path)]) kindOf(file, ['pdf'])
        const made = await arrangePages(
          pages.map(({ path: file, ...choice }) => ({ ...choice, file })),
          readDocumentFile,
        )
        remarks = made.remarks
        return made.data
      }
      const file = await makeFile(() => placeOf({ path, name }, 'pdf', outputDir), make, { overwrite })
      return saved(file, remarks)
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
          .record(z.string(), z.union([z.string(), z.boolean(), z.array(z.string())]))
          .describe('Values by the names of their fields; several choices of one list as an array'),
      },
      annotations: changesFiles,
    },
    async ({ path, fields }) => {
      kindOf(path, ['pdf'])
      let remarks: string[] = []
      await changeFile(path, async (data) => {
        const made = await fillForm(data, fields)
        remarks = made.remarks
        return made.data
      })
      return saved(path, remarks)
    },
  )

  return server
}

/** Gives what of it could not be added. */
function addBlocks(pack: OfficePackage, kind: 'docx' | 'pptx', markdown: string, file: string): string[] {
  const blocks = parseMarkdown(markdown)
  return kind === 'docx' ? addToWord(pack, blocks, file) : addSlides(pack, slidesFromBlocks(blocks), file)
}
