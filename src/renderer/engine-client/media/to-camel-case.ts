import { isRecord } from '../../../shared/is-record.ts'

type Camel<Name> = Name extends `${infer Head}_${infer Rest}` ? `${Head}${Capitalize<Camel<Rest>>}` : Name

export type CamelCased<T> = T extends readonly (infer Item)[]
  ? CamelCased<Item>[]
  : T extends object
    ? { [Name in keyof T as Camel<Name>]: CamelCased<Exclude<T[Name], null>> }
    : T

const camelCaseName = (name: string) => name.replace(/_(.)/g, (_, letter: string) => letter.toUpperCase())

/**
 * Converts a record of the engine to the page's naming: `out_path` becomes `outPath`, and null members are left out.
 */
export function toCamelCase<T>(value: T): CamelCased<T> {
  if (Array.isArray(value)) return value.map(toCamelCase) as CamelCased<T>
  if (!isRecord(value)) return value as CamelCased<T>
  const given = Object.entries(value).filter(([, member]) => member != null)
  return Object.fromEntries(given.map(([name, member]) => [camelCaseName(name), toCamelCase(member)])) as CamelCased<T>
}
