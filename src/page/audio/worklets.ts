/** One load for each context and module: a failed one stays failed. */
const modules = new WeakMap<BaseAudioContext, Map<string, Promise<void>>>()

/** Loads the processors of a module into a context. */
export function loadWorklet(context: BaseAudioContext, address: string): Promise<void> {
  const known = modules.get(context) ?? new Map<string, Promise<void>>()
  modules.set(context, known)
  const loading = known.get(address) ?? Promise.resolve().then(() => context.audioWorklet.addModule(address))
  known.set(address, loading)
  return loading
}
