/*
 * Declares three type guards: a true answer narrows an unknown value to a saved state or its
 * document.
 */
import type { PersistedState, PersistedStateDocument } from './records'

export declare function isPersistedState(value: unknown): value is PersistedState
export declare function isLoadablePersistedState(value: unknown): value is PersistedState
export declare function isPersistedStateDocument(value: unknown): value is PersistedStateDocument
