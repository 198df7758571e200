import { basename } from 'node:path'
import type { Element } from '@xmldom/xmldom'
import { imageSize } from 'image-size'
import { missingPictures, readPicture } from '../files/picture-file.ts'
import { allOf, attributeOf, type OfficePackage } from './package.ts'

const KINDS: Record<string, string> = { png: 'png', jpg: 'jpeg', gif: 'gif', bmp: 'bmp' }

/** Office programs count in these: 914,400 an inch, and 96 pixels an inch. */
const UNITS_PER_PIXEL = 9525

/** Telephones store photos as the chip was held, and how far they are to be turned: 1 is not at all. */
const TURNS: Record<number, number> = { 3: 180, 6: 90, 8: 270 }

export interface PlacedPicture {
  relation: string
  name: string
  /** As it is stored, before it is turned. */
  width: number
  height: number
  turn: number
}

export interface Pictures {
  /** Puts the picture into the file, for the part that shows it; nothing when that cannot be. */
  place: (part: string, address: string) => PlacedPicture | undefined
  /** Which ones could not be had, and why. */
  remarks: () => string[]
}

export function sizeOf(data: Uint8Array) {
  try {
    const { type = '', width, height, orientation = 1 } = imageSize(data)
    const kind = KINDS[type]
    if (kind && width > 0 && height > 0) return { type: kind, width, height, turn: TURNS[orientation] ?? 0 }
  } catch {}
  throw new Error('only PNG, JPEG, GIF and BMP pictures can be put in')
}

/** `folder` is that of the package in which the pictures are kept, and `document` the file that it becomes. */
export function picturesOf(pack: OfficePackage, folder: string, document: string): Pictures {
  const known = new Map<string, (Omit<PlacedPicture, 'relation'> & { media: string }) | undefined>()
  const missing: { address: string; reason: string }[] = []
  let count = pack.names().filter((name) => name.startsWith(`${folder}/media/`)).length

  const add = (address: string) => {
    try {
      const data = readPicture(address, document)
      const { type, width, height, turn } = sizeOf(data)
      let media: string
      do media = `${folder}/media/image${++count}.${type}`
      while (pack.has(media))
      pack.add(media, data, `image/${type}`)
      const name = basename(address)
      return { media, name, turn, width: width * UNITS_PER_PIXEL, height: height * UNITS_PER_PIXEL }
    } catch (error) {
      missing.push({ address, reason: (error as Error).message })
      return undefined
    }
  }

  return {
    place(part, address) {
      if (!known.has(address)) known.set(address, add(address))
      const picture = known.get(address)
      return picture && { ...picture, relation: pack.relate(part, 'image', picture.media) }
    },
    remarks: () => missingPictures(missing),
  }
}

/** Makes a picture as small as its place, and never larger than it is. Gives its size before it is turned. */
export function fitInto(picture: PlacedPicture, room: { width: number; height: number }) {
  const { width, height, turn } = picture
  const isOnSide = turn % 180 !== 0
  const [across, down] = isOnSide ? [height, width] : [width, height]
  const scale = Math.min(1, room.width / across, room.height / down)
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}

/** The attribute that turns a shape about its middle. */
export const turnOf = ({ turn }: PlacedPicture): string => (turn ? ` rot="${turn * 60000}"` : '')

/** Stands where a figure is shown, with the description that somebody gave it. */
export function pictureText(figure: Element | undefined): string {
  const properties = figure && (allOf(figure, 'docPr')[0] ?? allOf(figure, 'cNvPr')[0])
  const description = attributeOf(properties, 'descr') ?? attributeOf(figure, 'alt')
  const words = description?.replace(/\s+/g, ' ').trim()
  return words ? `[Picture: ${words}]` : '[Picture]'
}
