import type { clientRequests } from '../../src/shared/protocol/acp.ts'
import type { HandlersOf } from '../../src/shared/protocol/method.ts'
import type { Handlers } from '../../src/shared/protocol/methods.ts'
import type { Connection } from './connection.ts'

type WithClient<H> = {
  [M in keyof H]: H[M] extends (params: infer P) => infer A ? (params: P, client: Connection) => A : never
}

/** The extension methods of one area. Parameters arrive checked and complete; the second argument is who asks. */
export type Area = Partial<WithClient<Handlers>>

/** The requests of the protocol itself. */
export type Conversation = WithClient<HandlersOf<typeof clientRequests>>
