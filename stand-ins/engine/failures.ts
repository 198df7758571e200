/** A request that ends without an answer; the message is a sentence for the person. */
export class RequestError extends Error {
  override name = 'RequestError'

  constructor(
    readonly code: number,
    message: string,
    readonly data?: unknown,
  ) {
    super(message)
  }
}

export const PARSE_ERROR = -32700
export const INVALID_REQUEST = -32600
export const METHOD_NOT_FOUND = -32601
export const INVALID_PARAMS = -32602
export const INTERNAL_ERROR = -32603
const NOT_FOUND = -32002

export const notFound = (message: string) => new RequestError(NOT_FOUND, message)
export const refused = (message: string, data?: unknown) => new RequestError(INVALID_PARAMS, message, data)
