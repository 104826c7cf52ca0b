/** Computes again only when an input is another value, so that an unchanged answer stays the same object. */
export function memo<const Inputs extends readonly unknown[], Result>(
  inputs: () => Inputs,
  compute: (...inputs: Inputs) => Result,
): () => Result {
  let last: { inputs: Inputs; result: Result } | null = null
  return () => {
    const now = inputs()
    if (!last || now.some((value, at) => !Object.is(value, last!.inputs[at]))) {
      last = { inputs: now, result: compute(...now) }
    }
    return last.result
  }
}
