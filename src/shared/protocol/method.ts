import { type AnySchema, type Fields, type In, isSchema, type Out, type RecordSchema, record } from './schema.ts'

/** A request: what is sent with it, and what it answers. */
export interface Method<P extends AnySchema = AnySchema, A extends Answer = Answer> {
  readonly params: P
  readonly answer: A
}

/** The answer reaches the caller as it came. */
export const raw = 'raw'
/** Whatever the answer is, nobody reads it. */
export const nothing = 'nothing'
/** The request takes no parameters. */
export const none = {}

type AsSchema<T> = T extends AnySchema ? T : T extends Fields ? RecordSchema<T> : never
type Answer = AnySchema | typeof raw | typeof nothing

/** Each side is a schema, or just the members of a record. */
export const method = <P extends Fields | AnySchema, A extends Fields | Answer>(params: P, answer: A) =>
  ({
    params: asSchema(params),
    answer: typeof answer === 'string' ? answer : asSchema(answer),
  }) as Method<AsSchema<P>, A extends 'raw' | 'nothing' ? A : AsSchema<A>>

const asSchema = (given: Fields | AnySchema) => (isSchema(given) ? given : record(given))

/** What a caller sends, and what reaches it. */
export type ParamsFor<M extends Method> = In<M['params']>
export type AnswerOf<M extends Method> = M['answer'] extends 'nothing'
  ? undefined
  : M['answer'] extends 'raw'
    ? unknown
    : Out<M['answer']>

/** What the other side reads, and what it answers. */
export type ParamsOf<M extends Method> = Out<M['params']>
export type AnswerTo<M extends Method> = M['answer'] extends 'nothing' | 'raw' ? unknown : In<M['answer']>

type Table = { readonly [name: string]: Method }

/** A table of requests as callers see it. */
export type Calls<T extends Table> = { [M in keyof T]: { params: ParamsFor<T[M]>; result: AnswerOf<T[M]> } }

/** A function for each request of a table: parameters arrive complete, and an answer may leave its defaults out. */
export type HandlersOf<T extends Table> = {
  [M in keyof T]: (params: ParamsOf<T[M]>) => AnswerTo<T[M]> | Promise<AnswerTo<T[M]>>
}
