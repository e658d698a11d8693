/** "vor 3 Stunden": when something happened, seen from now. */

import { pluralCount } from '../../../ui/formats.ts';

const DAY_AND_MONTH = new Intl.DateTimeFormat('de-DE', { day: 'numeric', month: 'long' });

export function formatRelativeTime(time: number, now = Date.now()): string {
  // Times in the future end here too. Past this limit the rounding below gives at least 1, as
  // 30,001 ms are just over half a minute, so "vor 0 Minuten" can't come up.
  if (now - time <= 30_000) return 'gerade eben';
  const minutes = Math.round((now - time) / 60_000);
  if (minutes < 60) return `vor ${pluralCount(minutes, 'Minute', 'Minuten')}`;
  const hours = Math.round(minutes / 60);
  if (hours < 24) return `vor ${pluralCount(hours, 'Stunde', 'Stunden')}`;
  const days = Math.round(hours / 24);
  if (days === 1) return 'gestern';
  return days < 7 ? `vor ${days} Tagen` : `am ${DAY_AND_MONTH.format(time)}`;
}
