import { extname } from 'node:path'
import { decompressPart, readZip } from './zip-file.ts'

/**
 * Throws if the file name has the wrong extension, because Office would refuse to open the file: a copy of report.xlsm
 * can't end in .xlsx, nor a copy of report.xlsx in .xlsm. The content types in a file say whether it may have macros.
 */
export async function throwIfWrongExtension(file: string, data: Uint8Array): Promise<void> {
  const types = readZip(data).get('[Content_Types].xml')
  const mayHaveMacros = types ? (await decompressPart(types)).includes('.macroEnabled.main+xml') : false
  const ending = extname(file).toLowerCase()
  if (ending.endsWith('m') === mayHaveMacros) return
  const matching = ending.slice(0, -1) + (mayHaveMacros ? 'm' : 'x')
  throw new Error(`Nothing was saved: Office only opens this file if its name ends in ${matching}. Rename it first.`)
}
