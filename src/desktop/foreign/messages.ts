export interface JobRequest {
  readonly job: string
  readonly input: unknown
  readonly locale: string
}

export type JobReport =
  | { readonly type: 'progress'; readonly done: number }
  | { readonly type: 'log'; readonly message: string; readonly error: string }
  | { readonly type: 'done'; readonly value: unknown }
  | { readonly type: 'failed'; readonly message: string; readonly code?: string; readonly stack?: string }
