/** One document of the recent list. */

import { X } from 'lucide-react';
import { Badge } from '../../../ui/controls/badge.tsx';
import { firstPress } from '../../../ui/controls/first-press.ts';
import { Tooltip } from '../../../ui/controls/tooltip.tsx';
import { pluralCount } from '../../../ui/formats.ts';
import { askConfirm } from '../../../ui/prompt-store.ts';
import { type RecentEntry, recentStore } from '../../files/recent/recent-store.ts';
import { formatRelativeTime } from '../../files/recent/relative-time.ts';
import { openRecent } from '../opening.ts';
import { EmptyThumbnailArt } from './home-art.tsx';

/**
 * Takes the entry out of the list. One without unsaved changes goes at once, one with them only
 * after the person has agreed to lose them.
 */
async function forget(entry: RecentEntry): Promise<void> {
  // For an entry that is not `unsaved` the `||` stops here and no question comes up. Otherwise
  // only the answer 'discard' gives true; 'cancel' or any other result leaves the entry where it
  // is.
  const mayGo =
    !entry.unsaved ||
    (await askConfirm(
      'Ungespeicherte Änderungen verwerfen?',
      `Die Änderungen an ${entry.name} gibt es nur hier. Mit dem Eintrag gehen sie verloren.`,
      [
        { key: 'cancel', label: 'Abbrechen', variant: 'ghost' },
        { key: 'discard', label: 'Verwerfen', variant: 'danger' },
      ],
    )) === 'discard';
  if (mayGo) await recentStore.getState().forget(entry);
}

/**
 * The two buttons are siblings, since HTML allows no button inside another. Both are positioned
 * over the card, and the removing one comes later in the markup, so it lies on top and takes the
 * clicks in its corner.
 */
export function RecentCard({ entry }: { entry: RecentEntry }) {
  const { name, at, pages, thumb, unsaved } = entry;
  // Used in the visible line and in the label of the opening button, so both name the same time.
  // It is worked out on render and doesn't move on by itself.
  const when = formatRelativeTime(at);
  // The removing button is transparent rather than absent until the card is hovered, so the
  // keyboard still reaches it. Focus shows it, and so does a coarse pointer, which can't hover.
  return (
    <div className="group relative min-w-0">
      <div className="flex size-full flex-col overflow-hidden rounded-panel border border-line bg-surface transition group-hover:border-line-strong group-hover:shadow-page">
        <span className="relative block aspect-4/3 w-full overflow-hidden bg-sunken">
          {thumb ? (
            <img
              src={thumb}
              alt=""
              className="absolute inset-x-4 top-4 w-[calc(100%-2rem)] rounded-t-[4px] shadow-page transition group-hover:scale-103"
            />
          ) : (
            <EmptyThumbnailArt className="absolute inset-0 m-auto h-3/4" />
          )}
        </span>
        <span className="block w-full px-3 pt-2.5 pb-3">
          <span className="block truncate text-label font-semibold">{name}</span>
          <span className="mt-0.5 block text-caption text-muted">
            {when} · {pluralCount(pages, 'Seite', 'Seiten')}
          </span>
          {unsaved && (
            <span className="mt-2 block">
              <Badge tone="warn">Ungespeicherte Änderungen</Badge>
            </span>
          )}
        </span>
      </div>
      {/* Lies over the card instead of holding it: its name would hide the card's lines from screen readers. */}
      <button
        type="button"
        aria-label={`${name} öffnen, ${when}${unsaved ? ', mit ungespeicherten Änderungen' : ''}`}
        className="absolute inset-0 rounded-panel"
        onClick={() => void openRecent(entry)}
      />
      <Tooltip label="Aus der Liste nehmen">
        <button
          type="button"
          aria-label={`${name} aus der Liste nehmen`}
          className="absolute top-2 right-2 grid size-8 place-items-center rounded-full bg-surface text-muted opacity-0 shadow-page transition group-hover:opacity-100 hover:text-ink focus-visible:opacity-100 pointer-coarse:opacity-100"
          onClick={firstPress(() => forget(entry))}
        >
          <X className="size-4" aria-hidden />
        </button>
      </Tooltip>
    </div>
  );
}
