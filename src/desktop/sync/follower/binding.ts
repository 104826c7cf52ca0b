import { sameProject, validProject } from '#shared/sync/projects'
import type { SyncBinding, SyncProject } from '#shared/sync/records'

/** The show with which this computer was paired, beside the one that the host has open now. */
export class Binding {
  #bound: SyncProject | null = null
  #open: SyncProject | null = null

  get open(): SyncProject | null {
    return this.#open
  }

  /** The host has another show open: following pauses until it comes back. */
  get isSuspended(): boolean {
    return this.#bound !== null && !sameProject(this.#open, this.#bound)
  }

  begin(project: SyncProject): void {
    this.#bound = project
    this.#open = project
  }

  /** The host has opened a show; answers whether that is news. */
  follow(project: unknown): boolean {
    if (!validProject(project) || project.originId !== this.#bound?.originId) {
      throw new Error('Invalid project identity')
    }
    if (project.revision <= (this.#open?.revision ?? 0)) return false
    this.#open = project
    if (sameProject(project, this.#bound)) this.#bound = project
    return true
  }

  /** Whether a message is about the show that this computer follows, as the host has it open now. */
  accepts(project: unknown): project is SyncProject {
    return (
      validProject(project) &&
      !this.isSuspended &&
      sameProject(project, this.#bound) &&
      project.revision === this.#open?.revision
    )
  }

  status(): SyncBinding | null {
    const bound = this.#bound
    if (!bound) return null
    return {
      state: this.isSuspended ? 'suspended' : 'following',
      originId: bound.originId,
      sourceId: bound.sourceId,
      projectName: bound.name,
      hostProjectName: this.#open?.name ?? '',
      revision: this.#open?.revision ?? bound.revision,
    }
  }
}
