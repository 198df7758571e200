import { randomBytes } from 'node:crypto'
import {
  PDFArray,
  type PDFContext,
  PDFCrossRefSection,
  PDFCrossRefStream,
  PDFHexString,
  type PDFName,
  PDFObject,
  PDFParser,
  PDFRawStream,
  PDFRef,
  PDFWriter,
} from '@cantoo/pdf-lib'
import { Encryption } from './encryption.ts'
import { key, tableKind } from './objects.ts'

/** Takes the encryption from each object as it is read. What stands in streams of objects has none of its own. */
class OpeningParser extends PDFParser {
  #encryption: Encryption
  /** What tells about the encryption is not encrypted. */
  #description: PDFObject | undefined

  constructor(data: Uint8Array, encryption: Encryption, description: PDFObject | undefined) {
    super(data, Number.POSITIVE_INFINITY, false, false, false, undefined, true)
    this.#encryption = encryption
    this.#description = description
  }

  override parseObject(ref?: PDFRef): PDFObject {
    const object = super.parseObject()
    return ref && ref !== this.#description ? this.#encryption.translate(object, ref, 'open', this.context) : object
  }
}

/** A PDF that anybody can read, and whose owner has kept changes for whoever knows a password. */
export interface LockedPdf {
  /** The same file without encryption, to work with in memory. */
  plain: Uint8Array
  allowsFilling: boolean
  /** Writes objects behind the file as it is, encrypted like the others. */
  append(objects: [PDFRef, PDFObject][]): Uint8Array
}

/** Objects that only hold others, or tell where they are. */
const CONTAINERS = ['ObjStm', 'XRef'].map(key)

/**
 * The library drops the encryption of a file that it changes, and misreads some texts. It has read this one as it is,
 * still encrypted.
 */
export async function openLocked(data: Uint8Array, sealed: PDFContext): Promise<LockedPdf> {
  const encryption = new Encryption(sealed)
  const context = await new OpeningParser(data, encryption, sealed.trailerInfo.Encrypt).parseDocument()
  const { Encrypt, ...trailer } = context.trailerInfo
  for (const [ref, object] of context.enumerateIndirectObjects())
    if (object instanceof PDFRawStream && CONTAINERS.includes(object.dict.lookup(key('Type')) as PDFName))
      context.delete(ref)
  context.trailerInfo = trailer
  const plain = await PDFWriter.forContext(context, Number.POSITIVE_INFINITY).serializeToBuffer()
  const append = (objects: [PDFRef, PDFObject][]) =>
    appendObjects(
      data,
      objects.map(([ref, object]) => [ref, encryption.translate(object, ref, 'seal', sealed)]),
      sealed,
    )
  return { plain, allowsFilling: encryption.allowsFilling, append }
}

/** The table of the new objects is of the kind that the file has, and names the one before it. */
function appendObjects(data: Uint8Array, objects: [PDFRef, PDFObject][], context: PDFContext): Uint8Array {
  const kind = tableKind(data, context)
  if (!kind) throw new Error('Nothing was saved: this PDF is damaged, and locked against the changes that mend it.')
  const parts: Uint8Array[] = [data]
  let length = data.length
  const write = (part: string | PDFObject) => {
    const bytes = typeof part === 'string' ? Buffer.from(part, 'latin1') : new Uint8Array(part.sizeInBytes())
    if (part instanceof PDFObject) part.copyBytesInto(bytes, 0)
    parts.push(bytes)
    length += bytes.length
  }
  const writeObject = ({ objectNumber, generationNumber }: PDFRef, object: PDFObject) => {
    write(`${objectNumber} ${generationNumber} obj\n`)
    write(object)
    write('\nendobj\n')
  }

  write('\n')
  const places = objects.map(([ref, object]): [PDFRef, number] => {
    const place = length
    writeObject(ref, object)
    return [ref, place]
  })
  const { Size, ID, ...trailer } = context.trailerInfo
  const largest = Math.max((Size?.asNumber() ?? 1) - 1, ...objects.map(([{ objectNumber }]) => objectNumber))
  // The first number of a file stays, and its encryption depends on it. The second tells its versions apart.
  const ids = context.lookup(ID)
  const version = PDFHexString.fromBytes(randomBytes(16))
  const about = {
    ...trailer,
    Prev: context.pdfFileDetails.prevStartXRef,
    ...(ids instanceof PDFArray && { ID: [ids.get(0), version] }),
  }
  const start = length
  if (kind === 'table') {
    const table = PDFCrossRefSection.create()
    for (const [ref, place] of places) table.addEntry(ref, place)
    write(`${table}trailer\n`)
    write(context.obj({ ...about, Size: largest + 1 }))
  } else {
    const ref = PDFRef.of(largest + 1)
    const table = PDFCrossRefStream.create(context.obj({ ...about, Size: largest + 2 }))
    for (const [listed, place] of places) table.addUncompressedEntry(listed, place)
    table.addUncompressedEntry(ref, start)
    writeObject(ref, table)
  }
  write(`\nstartxref\n${start}\n%%EOF\n`)
  return Buffer.concat(parts)
}
