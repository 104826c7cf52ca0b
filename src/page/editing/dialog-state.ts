/** What is renamed or deleted, with its name as it was when the question was asked. */
interface Target {
  readonly targetId: string
  readonly targetName: string
}

/** The requests that exist. Names are the text of the dialog's field. */
export type EditDialogState =
  | { readonly kind: 'project'; readonly mode: 'create'; readonly value: string }
  | ({ readonly kind: 'project'; readonly mode: 'rename'; readonly value: string } & Target)
  | ({ readonly kind: 'project'; readonly mode: 'delete' } & Target)
  | {
      readonly kind: 'category'
      readonly mode: 'create'
      readonly value: string
      /** It becomes a standby room. */
      readonly isStandby: boolean
    }
  | ({ readonly kind: 'category'; readonly mode: 'rename'; readonly value: string } & CategoryTarget)
  | ({
      readonly kind: 'category'
      readonly mode: 'delete'
      /** Its cards go with it. */
      readonly deleteCategoryTracks: boolean
    } & CategoryTarget)
  | {
      readonly kind: 'track'
      readonly mode: 'delete'
      readonly targetIds: readonly string[]
      /** Of the card that is meant most, or of the show for broken cards. */
      readonly targetName: string
      /** Only cards whose file is still broken when it comes to it. */
      readonly abnormalOnly: boolean
    }

interface CategoryTarget extends Target {
  /** The show that was open. */
  readonly projectId: string
}

export type CardDeletion = Extract<EditDialogState, { kind: 'track' }>
export type CategoryDeletion = Extract<EditDialogState, { kind: 'category'; mode: 'delete' }>

/** The one edit dialog that may be open. */
export interface OpenDialog {
  readonly request: EditDialogState
  /** Why it could not be done; empty when there is nothing to say. */
  readonly error: string
  /** It is being done: nothing can be changed or closed meanwhile. */
  readonly busy: boolean
}
