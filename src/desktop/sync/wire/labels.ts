// Both computers need the same words here, or they never understand each other. None of them may change any more.

/** The user name of the pairing's exchange. */
export const PAIRING_USER = 'ombrixlive-sync-v2'
/** Goes in front of the direction when a session's keys are made. */
export const KEY_PURPOSE = 'ombrixlive-sync-v2-key:'
/** Goes in front of what a computer proves to a host of the older generation. */
export const OLDER_PROOF = 'ombrixlive-sync-pair:'
