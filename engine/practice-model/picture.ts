import { crc32, deflateSync } from 'node:zlib'

const pngChunk = (type: string, data: Uint8Array) => {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data])
  const whole = Buffer.alloc(body.length + 8)
  whole.writeUInt32BE(data.length, 0)
  body.copy(whole, 4)
  whole.writeUInt32BE(crc32(body), body.length + 4)
  return whole
}

/** Draws a PNG of soft hills under a sky. The seed determines the colors and shapes. */
export function drawHillsImage(width: number, height: number, seed: number): Buffer {
  const hue = (seed * 47) % 360
  const hills = [0.55, 0.68, 0.82].map((level, i) => ({ level, waves: 1.5 + ((seed >> i) % 4), shift: seed * (i + 1) }))
  const rows = Buffer.alloc(height * (width * 3 + 1))
  let at = 0
  for (let y = 0; y < height; y++) {
    rows[at++] = 0
    for (let x = 0; x < width; x++) {
      const depth = hills.filter(
        ({ level, waves, shift }) => y / height > level + 0.07 * Math.sin((x / width) * Math.PI * waves + shift),
      ).length
      const lightness = depth === 0 ? 0.86 - 0.18 * (1 - y / height) : 0.62 - depth * 0.14
      for (const part of hslToRgb(hue + depth * 18, 0.45, lightness)) rows[at++] = part
    }
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  header.set([8, 2, 0, 0, 0], 8)
  const signature = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10])
  return Buffer.concat([
    signature,
    pngChunk('IHDR', header),
    pngChunk('IDAT', deflateSync(rows)),
    pngChunk('IEND', Buffer.alloc(0)),
  ])
}

function hslToRgb(hue: number, saturation: number, lightness: number): number[] {
  const strength = saturation * Math.min(lightness, 1 - lightness)
  return [0, 8, 4].map((n) => {
    const k = (n + hue / 30) % 12
    return Math.round(255 * (lightness - strength * Math.max(-1, Math.min(k - 3, 9 - k, 1))))
  })
}
