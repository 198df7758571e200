/**
 * The words in which the engine's records are written. A schema is plain data; `validate` copies a value by it, and the
 * value's type follows from it:
 *
 *     export const Person = record({ name: string, age: maybe(uint), tags: listOrEmpty(string) })
 *     export type Person = Out<typeof Person>
 *
 * A vocabulary of our own, because every page loads all methods: their schemas are there in a few milliseconds, where
 * a general library took a third of a second.
 */
export type Schema<Value = unknown, Given = Value> = Shape & {
  /** Only for the compiler: what a validated copy holds, and what may be given for it. */
  readonly '~types'?: { out: Value; in: Given }
}

type Shape =
  | { readonly kind: 'any' | 'object' | 'boolean' | 'number' }
  | { readonly kind: 'string'; readonly known?: readonly string[] }
  | { readonly kind: 'integer'; readonly min: number; readonly max: number }
  | { readonly kind: 'oneOf'; readonly values: readonly string[] }
  | { readonly kind: 'nullable' | 'list' | 'map'; readonly of: AnySchema }
  | RecordShape
  | VariantsShape
  | { readonly kind: 'union'; readonly forms: readonly AnySchema[] }

interface RecordShape {
  readonly kind: 'record'
  readonly fields: Fields
  /** Whether members without a field of their own are kept. */
  readonly open: boolean
}

interface VariantsShape {
  readonly kind: 'variants'
  readonly tag: string
  readonly forms: Readonly<Record<string, AnySchema>>
  /** Whether records with another word pass as they are. */
  readonly open: boolean
}

// biome-ignore lint/suspicious/noExplicitAny: any schema, whatever it holds
export type AnySchema = Schema<any, any>

/** A member that may be absent. */
export interface OptionalField<S extends AnySchema = AnySchema> {
  readonly kind: 'optional'
  readonly of: S
}

/** A member that reads as `fallback` when it is absent. */
export interface DefaultField<S extends AnySchema = AnySchema> {
  readonly kind: 'default'
  readonly of: S
  readonly fallback: unknown
}

export type Field = AnySchema | OptionalField | DefaultField
export type Fields = { readonly [name: string]: Field }

/** What a validated copy holds: nothing undeclared, every default filled in. */
export type Out<S> = S extends { readonly '~types'?: { out: infer Value } } ? Value : never
/** What a sender may write: members with a default can be left out. */
export type In<S> = S extends { readonly '~types'?: { in: infer Given } } ? Given : never

type Flat<T> = { [K in keyof T]: T[K] }
type Inner<F> = F extends OptionalField<infer S> | DefaultField<infer S> ? S : F
type KeysOf<F, Kind> = { [K in keyof F]: F[K] extends Kind ? K : never }[keyof F]

export type FieldsOut<F> = Flat<
  { [K in Exclude<keyof F, KeysOf<F, OptionalField>>]: Out<Inner<F[K]>> } & {
    [K in KeysOf<F, OptionalField>]?: Out<Inner<F[K]>>
  }
>
export type FieldsIn<F> = Flat<
  { [K in Exclude<keyof F, KeysOf<F, OptionalField | DefaultField>>]: In<Inner<F[K]>> } & {
    [K in KeysOf<F, OptionalField | DefaultField>]?: In<Inner<F[K]>>
  }
>
export type RecordSchema<F extends Fields = Fields> = RecordShape & { readonly fields: F } & Schema<
    FieldsOut<F>,
    FieldsIn<F>
  >

export const any: Schema = { kind: 'any' }
export const object: Schema<Record<string, unknown>> = { kind: 'object' }
export const string: Schema<string> = { kind: 'string' }
/** A text with words that the engine is known to use; it may use others. */
export const word = <const Word extends string>(...known: Word[]): Schema<Word | (string & {})> => ({
  kind: 'string',
  known,
})
export const boolean: Schema<boolean> = { kind: 'boolean' }
export const number: Schema<number> = { kind: 'number' }
export const integerBetween = (min: number, max: number): Schema<number> => ({ kind: 'integer', min, max })
export const integer = integerBetween(Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY)
/** A whole number from 0. */
export const uint = integerBetween(0, Number.POSITIVE_INFINITY)
export const port = integerBetween(0, 65_535)
export const oneOf = <const Word extends string>(...values: Word[]): Schema<Word> => ({ kind: 'oneOf', values })
export const nullable = <S extends AnySchema>(of: S): Schema<Out<S> | null, In<S> | null> => ({ kind: 'nullable', of })
export const list = <S extends AnySchema>(of: S): Schema<Out<S>[], In<S>[]> => ({ kind: 'list', of })
export const map = <S extends AnySchema>(of: S): Schema<Record<string, Out<S>>, Record<string, In<S>>> => ({
  kind: 'map',
  of,
})

export const record = <F extends Fields>(fields: F): RecordSchema<F> => ({ kind: 'record', fields, open: false })
/** A record that keeps the members that it does not declare. */
export const openRecord = <F extends Fields>(fields: F): RecordSchema<F> => ({ kind: 'record', fields, open: true })

export const optional = <S extends AnySchema>(of: S): OptionalField<S> => ({ kind: 'optional', of })
/** May be absent, and may be null. */
export const maybe = <S extends AnySchema>(of: S) => optional(nullable(of))
export const withDefault = <S extends AnySchema>(of: S, fallback: NoInfer<In<S>>): DefaultField<S> => ({
  kind: 'default',
  of,
  fallback,
})
/** An absent flag is off. */
export const flag = withDefault(boolean, false)
/** An absent list is empty. */
export const listOrEmpty = <S extends AnySchema>(of: S) => withDefault(list(of), [])

type Forms = { readonly [word: string]: Fields }
type VariantsSchema<Tag extends string, V extends Forms> = Schema<
  { [K in keyof V]: Flat<{ [T in Tag]: K } & FieldsOut<V[K]>> }[keyof V],
  { [K in keyof V]: Flat<{ [T in Tag]: K } & FieldsIn<V[K]>> }[keyof V]
>
const variantsOf = (tag: string, forms: Forms, open: boolean) => ({
  kind: 'variants' as const,
  tag,
  forms: Object.fromEntries(
    Object.entries(forms).map(([word, fields]) => [
      word,
      { kind: 'record' as const, fields: { [tag]: oneOf(word), ...fields }, open },
    ]),
  ),
  open,
})

/** Records told apart by the word in their member `tag`. */
export const variants = <Tag extends string, V extends Forms>(tag: Tag, forms: V): VariantsSchema<Tag, V> =>
  variantsOf(tag, forms, false)
/** The same for records that keep what they do not declare; those with a word of their own pass as they are. */
export const openVariants = <Tag extends string, V extends Forms>(tag: Tag, forms: V): VariantsSchema<Tag, V> =>
  variantsOf(tag, forms, true)

/** Records without such a word: the first form that fits gives the copy. */
export const union = <S extends readonly AnySchema[]>(...forms: S): Schema<Out<S[number]>, In<S[number]>> => ({
  kind: 'union',
  forms,
})

export const isSchema = (value: Fields | AnySchema): value is AnySchema => typeof value.kind === 'string'
