/**
 * A key in the `_meta` of a tool call. Its value is the maximum number of tokens for the result, which the tool servers
 * that come with Vesk respect.
 */
export const MAX_RESULT_TOKENS_KEY = 'vesk/result-room'
