/** Words that the engine writes into texts, and that pages read out of them again. */

/** A failed answer ends with this and the failure. */
export const ERROR_TAIL = 'Ran into this error: '

/** The refusals of all nodes follow, parted by "; ", each as "{node id}: {reason}". */
export const NO_NODE = 'no node can serve this turn — '
/** Stands before `NO_NODE` when only the chat's own nodes were asked. */
export const CHAT_NODES = "this chat's nodes (chat): "

/** A local engine refuses the tools of a session; its bounds may follow in parentheses. */
export const TOOL_BOUNDS = 'tool schema exceeds grammar-compile bounds'

/** Another Mac lost the request, or could not be reached. */
export const LINK_RELAY_FAILED = 'linkRelayFailed: '

/** The connection to the model broke: `NETWORK_ERROR` begins the failure, `RESEND` ends the answer. */
export const NETWORK_ERROR = 'Network error: '
export const RESEND = 'Please resend your message to try again.'

/** JSON follows, to the end of the line: what happened to a model that is split across several Macs. */
export const SPLIT_RECORD = 'Split supervisor record: '

/** Begins a notice about the check of a reply. */
export const REPLY_CHECK = 'marlo check:'

/** The first words of a note from another chat, whose name follows between the quotes. */
export const crossNoteOpening = (chat: string) => `Note from your other chat "${chat}" (`
