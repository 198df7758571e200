import {
  type LoadOptions,
  PDFArray,
  PDFDict,
  PDFDocument,
  type PDFObject,
  type PDFRef,
  PDFStream,
} from '@cantoo/pdf-lib'
import type { Made } from '../files/save-file.ts'
import { type LockedPdf, openLocked } from './locked.ts'
import { key, tableKind } from './objects.ts'

const AS_IT_IS: LoadOptions = { updateMetadata: false, preserveXFA: true }

/** Many PDFs open without a password, and have one for whoever wants to change them. */
export async function loadToRead(
  data: Uint8Array,
  options = AS_IT_IS,
): Promise<{ document: PDFDocument; lock?: LockedPdf }> {
  let found: PDFDocument
  try {
    found = await PDFDocument.load(data, { ...options, ignoreEncryption: true })
    // Fails for what has no pages at all.
    if (!found.isEncrypted) found.getPageCount()
  } catch {
    throw new Error('This is no PDF that can be read.')
  }
  if (!found.isEncrypted) return { document: found }
  try {
    const lock = await openLocked(data, found.context)
    return { document: await PDFDocument.load(lock.plain, options), lock }
  } catch {
    throw new Error('This PDF is protected by a password.')
  }
}

const LOCKED =
  'Nothing was saved: this PDF can be read, but whoever made it has locked it against changes with a password. Ask them for a copy without the lock.'

/** Fails for a file that may only be read. */
export async function loadToCopy(data: Uint8Array): Promise<PDFDocument> {
  const { document, lock } = await loadToRead(data)
  if (lock) throw new Error(LOCKED)
  return document
}

/** Whether one of the objects is in this one, which may be itself. */
function holds(object: PDFObject, wanted: Set<PDFObject>): boolean {
  if (wanted.has(object)) return true
  if (object instanceof PDFStream) return holds(object.dict, wanted)
  if (object instanceof PDFDict) return object.values().some((value) => holds(value, wanted))
  return object instanceof PDFArray && object.asArray().some((value) => holds(value, wanted))
}

/**
 * Writes what changed behind the file as it is. So everything else stays to the last byte, and what somebody signed
 * can still be told from what came later. A locked file takes only what its owner allows.
 */
export async function changePdf(
  data: Uint8Array,
  change: (document: PDFDocument) => string[] | Promise<string[]>,
  { isFilling = false } = {},
): Promise<Made> {
  const { document, lock } = await loadToRead(data, { ...AS_IT_IS, forIncrementalUpdate: true })
  if (lock && !(isFilling && lock.allowsFilling)) throw new Error(LOCKED)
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
  if (lock) {
    const isChanged = ([ref, object]: [PDFRef, PDFObject]) =>
      context.snapshot!.shouldSave(ref.objectNumber) || holds(object, changed)
    return { data: lock.append(context.enumerateIndirectObjects().filter(isChanged)), remarks }
  }
  if (!tableKind(data, context))
    return {
      data: await document.save({ rewrite: true, useObjectStreams: false, updateFieldAppearances: false }),
      remarks,
    }
  for (const [ref, object] of context.enumerateIndirectObjects())
    if (holds(object, changed)) context.snapshot!.markRefForSave(ref)
  return { data: await document.save({ useObjectStreams: context.pdfFileDetails.useObjectStreams }), remarks }
}
