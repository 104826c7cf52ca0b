export function processFacts(id: number): Promise<{ line: string; startedAt: number } | null>
export function stillRuns(id: number, startedAt: number): Promise<boolean>
