import { extractTextItems } from 'unpdf'
import { loadToRead } from './pdf-file.ts'
import { describeFields } from './pdf-form.ts'
import { textOfPage } from './pdf-text.ts'

export async function readPdf(data: Uint8Array): Promise<string> {
  const { document } = await loadToRead(data)
  const fields = describeFields(document)
  const { items } = await extractTextItems(data)
  const text = items.map(textOfPage)
  return [
    ...text.map((page, i) => `## Page ${i + 1}\n\n${page.trim() || 'This page has no text; it may be a picture.'}`),
    ...(fields.length > 0 ? [`## Form fields\n\n${fields.join('\n')}`] : []),
  ].join('\n\n')
}
