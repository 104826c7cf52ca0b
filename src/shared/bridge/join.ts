/** What one subject adds to the bridge: members by the name of their object. */
export type Part = Readonly<Record<string, Readonly<Record<string, unknown>>>>

type Intersection<Union> = (Union extends unknown ? (part: Union) => void : never) extends (
  part: infer Whole,
) => void
  ? Whole
  : never
type Flat<Whole> = { readonly [O in keyof Whole]: { readonly [M in keyof Whole[O]]: Whole[O][M] } }

export type Joined<Parts extends readonly Part[]> = Flat<Intersection<Parts[number]>>

/** Puts the members of all subjects together, object by object. */
export function joinParts<Parts extends readonly Part[]>(...parts: Parts): Joined<Parts> {
  const joined: Record<string, Record<string, unknown>> = {}
  for (const part of parts) {
    for (const [object, members] of Object.entries(part)) {
      joined[object] ??= {}
      for (const [name, member] of Object.entries(members)) {
        if (name in joined[object]) throw new Error(`Two subjects declare ${object}.${name}`)
        joined[object][name] = member
      }
    }
  }
  return joined as Joined<Parts>
}
