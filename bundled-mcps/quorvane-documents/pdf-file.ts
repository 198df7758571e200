import {
  EncryptedPDFError,
  type LoadOptions,
  PDFArray,
  PDFDict,
  PDFDocument,
  type PDFObject,
  PDFStream,
} from '@cantoo/pdf-lib'
import { key } from './pdf-objects.ts'
import type { Made } from './save-file.ts'

const AS_IT_IS: LoadOptions = { updateMetadata: false, preserveXFA: true }

/** Many PDFs open without a password, and have one for whoever wants to change them. */
export async function loadToRead(
  data: Uint8Array,
  options = AS_IT_IS,
): Promise<{ document: PDFDocument; isLocked: boolean }> {
  try {
    const document = await PDFDocument.load(data, options)
    // Fails for what has no pages at all.
    document.getPageCount()
    return { document, isLocked: false }
  } catch (error) {
    if (!(error instanceof EncryptedPDFError)) throw new Error('This is no PDF that can be read.')
  }
  try {
    return { document: await PDFDocument.load(data, { ...options, password: '' }), isLocked: true }
  } catch {
    throw new Error('This PDF is protected by a password.')
  }
}

/** Fails for a file that may only be read. */
export async function loadToCopy(data: Uint8Array, options = AS_IT_IS): Promise<PDFDocument> {
  const { document, isLocked } = await loadToRead(data, options)
  if (isLocked)
    throw new Error(
      'Nothing was saved: this PDF can be read, but whoever made it has locked it against changes with a password. Ask them for a copy without the lock.',
    )
  return document
}

/** Whether one of the objects is in this one, which may be itself. */
function holds(object: PDFObject, wanted: Set<PDFObject>): boolean {
  if (wanted.has(object)) return true
  if (object instanceof PDFStream) return holds(object.dict, wanted)
  if (object instanceof PDFDict) return object.values().some((value) => holds(value, wanted))
  return object instanceof PDFArray && object.asArray().some((value) => holds(value, wanted))
}

/** Whether the file's own table of its objects is where it says, so that a new one can name it. */
const hasSoundEnd = (data: Uint8Array, { context: { pdfFileDetails } }: PDFDocument) => {
  const start = pdfFileDetails.prevStartXRef
  return /^\s*(xref|\d+\s+\d+\s+obj)/.test(Buffer.from(data.subarray(start, start + 40)).toString('latin1'))
}

/**
 * Writes what changed behind the file as it is. So everything else stays to the last byte, and what somebody signed
 * can still be told from what came later.
 */
export async function changePdf(
  data: Uint8Array,
  change: (document: PDFDocument) => string[] | Promise<string[]>,
): Promise<Made> {
  const document = await loadToCopy(data, { ...AS_IT_IS, forIncrementalUpdate: true })
  const { context, catalog } = document
  // The library searches the whole file at every change; here it is searched once.
  const changed = new Set<PDFObject>()
  context.registerObjectChange = (object) => void changed.add(object)

  const remarks = await change(document)
  const isSigned = context
    .enumerateIndirectObjects()
    .some(([, object]) => object instanceof PDFDict && object.get(key('FT')) === key('Sig') && object.has(key('V')))
  if (isSigned) remarks.push('It had been signed: PDF readers will say that it was changed after that.')
  // Readers that find these rights broken refuse to let anybody fill in the form.
  const permissions = catalog.lookupMaybe(key('Perms'), PDFDict)
  for (const right of ['UR', 'UR3']) if (permissions?.has(key(right))) permissions.delete(key(right))

  // Without a new object the library counts one too few.
  context.register(context.obj({}))
  await document.flush()
  if (!hasSoundEnd(data, document))
    return {
      data: await document.save({ rewrite: true, useObjectStreams: false, updateFieldAppearances: false }),
      remarks,
    }
  for (const [ref, object] of context.enumerateIndirectObjects())
    if (holds(object, changed)) context.snapshot!.markRefForSave(ref)
  return { data: await document.save({ useObjectStreams: context.pdfFileDetails.useObjectStreams }), remarks }
}
