/** How much the store holds, and how much of it survives a restart. */

/** The most that the mini-program keeps under one storage key. */
export const RECORD_BYTE_LIMIT = 1_048_576

/** Conversations whose draft, unconfirmed message and workbench are stored. */
export const STORED_CONVERSATION_LIMIT = 50

export const STORED_TAB_LIMIT = 50

/** Characters of a draft that are stored before those of other conversations. Only what is longer is cut for them. */
export const STORED_DRAFT_LENGTH = 102_400

/** Characters of a stored document. */
export const DOCUMENT_LENGTH_LIMIT = 102_400

/** Files and assets that one message can point at. */
export const REFERENCE_LIMIT = 20

/** How many closed tabs, closed runs and receipts are remembered. */
export const HISTORY_LIMIT = 100
