import type { MessageTag, MessageValue, TypedMessageDescriptor } from 'react-intl'

declare const takes: unique symbol

/** A text that is whole without values. One that takes some is a `TypedMessageDescriptor<{ count: number }>`. */
export interface MessageDescriptor<ValueName extends PropertyKey = never> {
  id: string
  defaultMessage: string
  readonly [takes]?: ValueName
}

type Named<Name extends string, Value> = { [K in Name]: Value }

type ValueOf<Format> = Format extends `select,${string}`
  ? string
  : Format extends `${'date' | 'time'}${string}`
    ? Date | number
    : number

/**
 * What stands in the braces of a text: `{name}`, or `{count, plural, one {…} other {…}}`. The braces of such a choice
 * hold texts again.
 */
type Arguments<Text, IsChoice = false, Found = unknown> = Text extends `${infer Before}}${infer After}`
  ? Before extends `${string}{${infer Inside}`
    ? IsChoice extends true
      ? Arguments<`${Inside}}${After}`, false, Found>
      : Inside extends `${infer Name}, ${infer Format}`
        ? Arguments<`${Format}}${After}`, true, Found & Named<Name, ValueOf<Format>>>
        : Arguments<After, false, Found & Named<Inside, string | number>>
    : Arguments<After, IsChoice extends true ? false : true, Found>
  : Found

/** Names such as `b` of `<b>…</b>`. */
type Tags<Text> = Text extends `${string}</${infer Name}>${infer After}` ? Name | Tags<After> : never

/** The text without what is plain in it: `'{…}'`. Two apostrophes are one, and make nothing plain. */
type Unquoted<Text extends string> = Text extends `${infer Before}''${infer After}`
  ? Unquoted<`${Before}${After}`>
  : Text extends `${infer Before}'{${string}'${infer After}`
    ? Unquoted<`${Before}${After}`>
    : Text

type ValuesOf<Text extends string> = Arguments<Unquoted<Text>> & Named<Tags<Text>, MessageTag>

type Defined<Values extends Record<string, MessageValue | MessageTag>> = MessageDescriptor<keyof Values> &
  TypedMessageDescriptor<Values>

/** The compiler reads from each text what values it takes, and refuses a call that lacks one. */
export const defineMessages = <const T extends Record<string, MessageDescriptor>>(messages: T) =>
  messages as unknown as { readonly [K in keyof T]: Defined<ValuesOf<T[K]['defaultMessage']>> }

/** The same text, for elements in the places of its values. */
export const withElements = <V extends Record<string, MessageValue | MessageTag>>(message: TypedMessageDescriptor<V>) =>
  message as TypedMessageDescriptor<{ [K in keyof V]: MessageValue }>
