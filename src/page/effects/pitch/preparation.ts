interface PreparationToken {
  readonly trackId: string
}

/** Holds the one card whose copy in another pitch is being made. The card itself knows nothing of it. */
export class TrackAudioPreparation {
  #token: PreparationToken | null = null

  get active(): boolean {
    return this.#token !== null
  }

  get trackId(): string | null {
    return this.#token?.trackId ?? null
  }

  isPreparing(trackId: string): boolean {
    return this.trackId === trackId
  }

  begin(trackId: string): PreparationToken {
    if (this.#token) throw new Error('已有曲目正在准备，请等待完成或取消。')
    this.#token = Object.freeze({ trackId })
    return this.#token
  }

  /** A token that isn't held any more changes nothing. */
  finish(token: PreparationToken): void {
    if (this.#token === token) this.#token = null
  }

  /** Why the card can't start. Loudness work, which makes the page busy too, holds back every card. */
  message(trackId: string, busy: boolean): string | null {
    if (this.isPreparing(trackId)) return '这首曲目正在准备变调音频，请完成后再播放；其他音乐可正常播放。'
    return busy && !this.active ? '正在准备音频，请完成后播放' : null
  }
}
