import { OnlineLyricsRoutes } from './online-lyrics'
import { OnlineService } from './online-service'

const SONGS = [
  { title: '晴天', artist: '霁川合唱团', duration: 240 },
  { title: '海边来信', artist: '霁川合唱团', duration: 205 },
  { title: 'The Last Row', artist: 'Clear River', duration: 188 },
]

/** The maker's service for a player under development; each subject brings its routes and something to find. */
export const openDemoService = (): Promise<OnlineService> =>
  OnlineService.open(new OnlineLyricsRoutes(SONGS).routes)
