/** What the bar above selected text offers, where no tool has an action of its own for it. */

import { Copy, EyeOff, Link, MessageSquarePlus, PenLine } from 'lucide-react';
import { getPageView, type ViewerEntry } from '../../viewer/registry.ts';
import { copySelection } from '../../viewer/selection/copy-text.ts';
import { selectionActionStore } from '../../viewer/selection/selection-action.ts';
import { SelectionBar, SelectionBarAction, SelectionBarButton } from '../../viewer/selection/selection-bar.tsx';
import type { PageQuads } from '../../viewer/selection/selection-quads.ts';
import { openComment } from '../text-editors/open-text.ts';
import { openLineAt } from './direct-edit-hits.ts';
import { MARKUPS } from './page-context-menu.tsx';
import { markForRedaction, markSelectedText } from './selection-tools.ts';

/**
 * `parts` must hold at least one entry: editing and commenting both take the first one as it is.
 * watchSelection keeps to this by reporting no selection when the list is empty.
 */
export interface SelectedText {
  parts: PageQuads[];
  text: string;
}

/** Upper middle of the selection, in the overlay, and its height. */
export interface ShownSelection extends SelectedText {
  /**
   * Pixels from the overlay's own corner. A selection from 300 to 500 in the window, over an
   * overlay that starts at 100, gives 400 - 100 = 300.
   */
  x: number;
  y: number;
  height: number;
  byFinger: boolean;
}

/**
 * Treats the selection like a press on its first quad, so of a selection over several lines or
 * pages only the first place is opened. The whole selected text still goes along as `select`.
 */
export function editSelectedText(documentId: string, viewer: ViewerEntry, { parts, text }: SelectedText): void {
  const [{ page, quads }] = parts;
  const [ax, ay, bx, by, cx, cy, dx, dy] = quads[0];
  const view = getPageView(viewer, page);
  if (!view) return;
  // The mean of all four corners is the middle whatever their order or the page's rotation:
  // corners at x 100 and 200, y 688 and 700 give (150, 694). Only then is it turned into pixels of
  // the page view.
  const [x, y] = view.viewport.convertToViewportPoint((ax + bx + cx + dx) / 4, (ay + by + cy + dy) / 4);
  void openLineAt(documentId, { page, pageEl: view.div, x, y }, { select: text });
}

/** Below the middle of the selected words. */
function commentSelectedText(documentId: string, viewer: ViewerEntry, parts: readonly PageQuads[]): boolean {
  const [{ page, quads }] = parts;
  const view = getPageView(viewer, page);
  if (!view) return false;
  // Corners are converted before they are compared, so left, right and bottom are meant as seen on
  // the screen, also on a rotated page. There y grows downwards, which makes the largest y the
  // lower edge.
  const corners = quads.flatMap((quad) =>
    [0, 2, 4, 6].map((at) => view.viewport.convertToViewportPoint(quad[at], quad[at + 1])),
  );
  const xs = corners.map(([x]) => x);
  const middle = (Math.min(...xs) + Math.max(...xs)) / 2;
  const point = view.viewport.convertToPdfPoint(middle, Math.max(...corners.map(([, y]) => y)));
  openComment({ documentId, page, point: [point[0], point[1]], shift: [-110, 6], parts });
  // The bar calls `onDone` only after true; without a view of the page nothing opens and the
  // selection stays in use.
  return true;
}

interface DirectSelectionBarProps {
  documentId: string;
  viewer: ViewerEntry;
  bar: ShownSelection;
  onEdit: (selected: SelectedText) => void;
  onLink: (parts: PageQuads[]) => void;
  /** The selection has served. */
  onDone: () => void;
}

export function DirectSelectionBar({ documentId, viewer, bar, onEdit, onLink, onDone }: DirectSelectionBarProps) {
  // An action registered for this document replaces all of the usual buttons, not just one of
  // them.
  const action = selectionActionStore(({ byDoc }) => byDoc[documentId]);
  const { parts, text } = bar;
  if (action) {
    const run = () => {
      action.run(parts);
      onDone();
    };
    return (
      <SelectionBar {...bar}>
        <SelectionBarAction label={action.label} onClick={run}>
          <action.Icon aria-hidden />
        </SelectionBarAction>
      </SelectionBar>
    );
  }
  return (
    <SelectionBar {...bar}>
      <SelectionBarButton label="Text bearbeiten" onClick={() => onEdit(bar)}>
        <PenLine aria-hidden />
      </SelectionBarButton>
      <SelectionBarButton label="Kopieren" onClick={() => void copySelection(text)}>
        <Copy aria-hidden />
      </SelectionBarButton>
      <BarDivider />
      {MARKUPS.map(({ kind, label, icon: Icon }) => (
        <SelectionBarButton
          key={kind}
          label={label}
          onClick={() => {
            // `onDone` doesn't wait for the marking to finish. The marking works on the `parts`
            // handed over here, not on what is selected later.
            void markSelectedText(documentId, parts, kind);
            onDone();
          }}
        >
          <Icon aria-hidden />
        </SelectionBarButton>
      ))}
      <SelectionBarButton
        label="Kommentieren"
        onClick={() => commentSelectedText(documentId, viewer, parts) && onDone()}
      >
        <MessageSquarePlus aria-hidden />
      </SelectionBarButton>
      <BarDivider />
      <SelectionBarButton label="Link einfügen" onClick={() => onLink(parts)}>
        <Link aria-hidden />
      </SelectionBarButton>
      <SelectionBarButton
        label="Schwärzen"
        onClick={() => {
          void markForRedaction(documentId, parts);
          onDone();
        }}
      >
        <EyeOff aria-hidden />
      </SelectionBarButton>
    </SelectionBar>
  );
}

function BarDivider() {
  return <span aria-hidden className="mx-0.5 h-5 w-px bg-line" />;
}
