import { normalizeSchedule } from '../schedule/document'
import type { ScheduleRule } from '../schedule/records'

/** A rule that starts every day at nine; of mode "single" it plays the card "song". */
export const testRule = (fields: Partial<ScheduleRule> = {}): ScheduleRule =>
  normalizeSchedule({
    rules: [
      {
        ...{ id: 'rule', enabled: true, time: '09:00:00', repeat: 'daily' },
        ...{ projectId: 'show', categoryId: 'category', trackId: 'song', ...fields },
      },
    ],
  }).rules[0]!
