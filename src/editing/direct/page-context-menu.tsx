/** The menu of a right-click on a page. It opens at once; what lies under the pointer joins it as soon as it is found. */

import {
  Copy,
  EyeOff,
  Highlighter,
  Image as ImageIcon,
  Link,
  MessageSquarePlus,
  PenLine,
  RotateCw,
  StickyNote,
  Strikethrough,
  TextCursorInput,
  Underline,
} from 'lucide-react';
import { useEffect, useState } from 'react';
import { typingPlaceAt } from '../../forms/slots/slot-position.ts';
import { SLOT_ACTION_LABELS } from '../../forms/slots/slot-texts.ts';
import { joinBlockLines } from '../../pdf/text/page-blocks.ts';
import { Menu, MenuContent, MenuItem, MenuSeparator, MenuTrigger } from '../../ui/controls/menu.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import { copySelection, copyText } from '../../viewer/selection/copy-text.ts';
import type { PageHit } from '../../viewer/selection/page-hit.ts';
import type { PageQuads } from '../../viewer/selection/selection-quads.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { USUAL_NEW_TEXT } from '../edit-tables.ts';
import { lineAtHit, openLineAt, openPlacementAt, pointOfHit, slotsAtHit } from './direct-edit-hits.ts';
import { imageAt } from './object-hits.ts';
import { editImage, rotatePage } from './selection-commands.ts';
import { type MarkupKind, markForRedaction, markSelectedText } from './selection-tools.ts';

/**
 * Whether `parts` is empty decides between the entries for selected text and those for the
 * paragraph under the pointer; the two groups never show together.
 */
export interface PageMenuRequest {
  /** Client coordinates. */
  x: number;
  y: number;
  hit: PageHit;
  /** The selected text under the pointer; empty for none. */
  parts: PageQuads[];
  text: string;
}

interface PageContextMenuProps {
  documentId: string;
  request: PageMenuRequest;
  onClose: () => void;
  /**
   * Only for a selection. Without one, the entry of the same name calls openLineAt with the
   * pressed place.
   */
  onEditSelection: () => void;
  /**
   * 'comment' is about the selected text and needs one; 'note' is about the pressed place and is
   * offered in any case.
   */
  onComment: (kind: 'comment' | 'note') => void;
  onLink: () => void;
}

/** What lies under the pointer, piece by piece as it is found. A search that fails leaves its entry out. */
function useWhatIsUnder(documentId: string, hit: PageHit) {
  // One list serves three separate searches, because each depends on these two values alone. A
  // slow search doesn't hold back the entries of the others.
  const inputs = [documentId, hit];
  const paragraph = useLoaded(async () => (await lineAtHit(documentId, hit))?.paragraph, inputs).value;
  const image = useLoaded(() => {
    // Either can be missing; the image entry is then left out.
    const [record, point] = [getDocument(documentId), pointOfHit(documentId, hit)];
    return record && point ? imageAt(record, hit.page, point) : undefined;
  }, inputs).value;
  // What typing here is called.
  const place = useLoaded(async () => {
    const point = pointOfHit(documentId, hit);
    const slots = await slotsAtHit(documentId, hit);
    // Without a point or slots only the special wording is lost: the entry that opens a place to
    // write is still shown, under its general text.
    if (!point || !slots) return undefined;
    const { slot, cell } = typingPlaceAt(slots, ...point, USUAL_NEW_TEXT);
    // A cell without a slot gets the wording of kind 'cell'. Without a cell nothing is returned,
    // even if there is a slot, and the menu falls back to 'Text hier einfügen …'.
    return cell ? SLOT_ACTION_LABELS[slot?.kind ?? 'cell'] : undefined;
  }, inputs).value;
  return { paragraph, image, place };
}

/**
 * The menu shows them in this order. `kind` is handed to markSelectedText and is also the React
 * key, so it must not occur twice.
 */
export const MARKUPS: { kind: MarkupKind; label: string; icon: typeof Highlighter }[] = [
  { kind: 'Highlight', label: 'Hervorheben', icon: Highlighter },
  { kind: 'Underline', label: 'Unterstreichen', icon: Underline },
  { kind: 'StrikeOut', label: 'Durchstreichen', icon: Strikethrough },
];

/**
 * The last three entries stand outside every condition, so the menu has something to offer before
 * any search has ended. What is found later is put in above them and brings its own separator.
 */
export function PageContextMenu({
  documentId,
  request,
  onClose,
  onEditSelection,
  onComment,
  onLink,
}: PageContextMenuProps) {
  const { x, y, hit, parts, text } = request;
  const { paragraph, image, place } = useWhatIsUnder(documentId, hit);
  // The effect below runs once per mount. After the menu has closed, a new request opens it again
  // only if the component is mounted anew.
  const [isOpen, setOpen] = useState(false);
  // Opened after its trigger is there, which it is anchored to.
  useEffect(() => setOpen(true), []);

  return (
    <Menu
      open={isOpen}
      modal
      onOpenChange={(open) => {
        setOpen(open);
        // Only closing is passed on, whether an entry was chosen or the menu was dismissed; the
        // opening by the effect is no news to the parent.
        if (!open) onClose();
      }}
    >
      <MenuTrigger>
        <span aria-hidden className="pointer-events-none fixed size-px" style={{ left: x, top: y }} />
      </MenuTrigger>
      <MenuContent>
        {parts.length > 0 && (
          <>
            <MenuItem icon={<PenLine />} onSelect={onEditSelection}>
              Text bearbeiten
            </MenuItem>
            <MenuItem icon={<Copy />} shortcut="Strg+C" onSelect={() => void copySelection(text)}>
              Kopieren
            </MenuItem>
            <MenuSeparator />
            {MARKUPS.map(({ kind, label, icon: Icon }) => (
              <MenuItem
                key={kind}
                icon={<Icon />}
                onSelect={() => {
                  // The browser's selection can go first, because the marking works from `parts`,
                  // which came with the request and doesn't depend on what is still selected.
                  getSelection()?.removeAllRanges();
                  void markSelectedText(documentId, parts, kind);
                }}
              >
                {label}
              </MenuItem>
            ))}
            <MenuItem icon={<MessageSquarePlus />} onSelect={() => onComment('comment')}>
              Kommentieren …
            </MenuItem>
            <MenuItem icon={<Link />} onSelect={onLink}>
              Link einfügen …
            </MenuItem>
            <MenuItem icon={<EyeOff />} danger onSelect={() => void markForRedaction(documentId, parts)}>
              Schwärzen
            </MenuItem>
            <MenuSeparator />
          </>
        )}
        {parts.length === 0 && paragraph && (
          <>
            <MenuItem icon={<PenLine />} onSelect={() => void openLineAt(documentId, hit)}>
              Text bearbeiten
            </MenuItem>
            <MenuItem
              icon={<Copy />}
              onSelect={() => void copyText(joinBlockLines(paragraph.map((line) => line.text)))}
            >
              Absatz kopieren
            </MenuItem>
            <MenuSeparator />
          </>
        )}
        {image && (
          <>
            <MenuItem icon={<ImageIcon />} onSelect={() => editImage(documentId, hit.page, [image[0], image[1]])}>
              Bild bearbeiten
            </MenuItem>
            <MenuSeparator />
          </>
        )}
        <MenuItem icon={<TextCursorInput />} onSelect={() => void openPlacementAt(documentId, hit)}>
          {place ?? 'Text hier einfügen …'}
        </MenuItem>
        <MenuItem icon={<StickyNote />} onSelect={() => onComment('note')}>
          Kommentar hier …
        </MenuItem>
        <MenuItem icon={<RotateCw />} onSelect={() => void rotatePage(documentId, hit.page, 90)}>
          {`Seite ${hit.page} drehen`}
        </MenuItem>
      </MenuContent>
    </Menu>
  );
}
