/** Screen readers follow the tags, not the pages: the tags of pages that came to another place go there too. */

import type { PDFDict, PDFDocument, PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { mapRole } from '../../checks/accessibility/struct-tree.ts';
import { resolveDict } from '../../pdf/object-readers.ts';
import { deleteEntries, dictAt, entryAt, nameAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { DEEPEST_TAG, tagKids } from '../../pdf/objects/tag-tree.ts';

const [KIDS, PARENT, PAGE, ROLE] = ['K', 'P', 'Pg', 'S'].map(pdfName);

/** Half a row, or an entry without its number, is none. */
const WHOLE = new Set(['TR', 'LI', 'TOCI', 'Figure', 'Formula', 'Note', 'Caption']);

/** A tag, or as much of it as stands on one page. */
interface Piece {
  entry: PDFObject;
  page?: PDFObject;
  /** Only of a tag that may be parted. */
  kids?: Piece[];
}

/** Successive pieces of one page, or of one tag, become one. */
function join(pieces: readonly Piece[], isSame: (one: Piece, next: Piece) => boolean): Piece[][] {
  const runs: Piece[][] = [];
  for (const piece of pieces) {
    const run = runs.at(-1);
    if (run && isSame(run[0], piece)) run.push(piece);
    else runs.push([piece]);
  }
  return runs;
}

function piecesOf(doc: PDFDocument, root: PDFDict): Piece[] {
  const roles = dictAt(root, 'RoleMap');
  const seen = new Set<PDFDict>();

  function pieces(entry: PDFObject, pageAbove: PDFObject | undefined, depth: number): Piece[] {
    const tag = resolveDict(doc, entry);
    const page = tag?.get(PAGE) ?? pageAbove;
    if (!tag?.has(ROLE) || seen.has(tag) || depth > DEEPEST_TAG) return [{ entry, page }];
    seen.add(tag);
    const stored = tagKids(doc, tag);
    const below = stored.flatMap((kid) => pieces(kid, page, depth + 1));
    // What precedes it says where something without a page stands.
    for (const [index, piece] of below.entries()) piece.page ??= below[index - 1]?.page;
    const first = below.find((piece) => piece.page)?.page ?? page;
    const role = nameAt(tag, 'S') ?? '';
    const meaning = mapRole(roles, nameAt(roles, role) ?? role);
    const isWhole =
      below.length === 0 ||
      WHOLE.has(meaning) ||
      ['ActualText', 'Alt'].some((key) => entryAt(tag, key)) ||
      stored.some((kid) => !resolveDict(doc, kid)?.has(ROLE));
    if (isWhole) return [{ entry, page: first }];
    const runs = join(below, (one, next) => (one.page ?? first) === (next.page ?? first));
    return runs.map((kids) => ({ entry, page: kids[0].page ?? first, kids }));
  }

  return tagKids(doc, root).flatMap((kid) => pieces(kid, undefined, 0));
}

/** Gives the kids for the tag above. A tag whose pieces don't stand together any more becomes several. */
function rebuild(doc: PDFDocument, pieces: readonly Piece[], parent: PDFObject, used: Set<PDFObject>): PDFObject[] {
  return join(pieces, (one, next) => !!one.kids && one.entry === next.entry).map((run) => {
    let [{ entry }] = run;
    let tag = resolveDict(doc, entry);
    if (!tag?.has(ROLE)) return entry;
    if (run[0].kids) {
      if (used.has(entry)) {
        tag = tag.clone();
        deleteEntries(tag, 'ID');
        entry = doc.context.register(tag);
      }
      used.add(entry);
      const kids = run.flatMap((piece) => piece.kids ?? []);
      tag.set(KIDS, doc.context.obj(rebuild(doc, kids, entry, used)));
    }
    tag.set(PARENT, parent);
    return entry;
  });
}

/** `moved` are pages that stand in their new places already. */
export function orderTagsOf(doc: PDFDocument, moved: readonly PDFRef[]): void {
  const root = dictAt(doc.catalog, 'StructTreeRoot');
  if (!root || moved.length === 0) return;
  const places = new Map<PDFObject | undefined, number>(doc.getPages().map(({ ref }, index) => [ref, index]));
  const moving = new Set<PDFObject | undefined>(moved);
  const pieces = piecesOf(doc, root);
  for (const [index, piece] of pieces.entries()) piece.page ??= pieces[index - 1]?.page;
  const placeOf = ({ page }: Piece) => places.get(page) ?? -1;
  let ordered = pieces.filter(({ page }) => !moving.has(page));
  const arriving = pieces.filter(({ page }) => moving.has(page)).sort((one, next) => placeOf(one) - placeOf(next));
  const standing = new Set(ordered.map(placeOf));
  /** The nearest page behind that doesn't move and has tags. */
  const nextOf = (piece: Piece) => {
    let place = placeOf(piece) + 1;
    while (place < places.size && !standing.has(place)) place++;
    return place;
  };
  for (const block of join(arriving, (one, next) => nextOf(one) === nextOf(next))) {
    const next = nextOf(block[0]);
    const at = ordered.findIndex((piece) => placeOf(piece) === next);
    const place = at < 0 ? ordered.length : at;
    ordered = [...ordered.slice(0, place), ...block, ...ordered.slice(place)];
  }
  root.set(KIDS, doc.context.obj(rebuild(doc, ordered, doc.catalog.get(pdfName('StructTreeRoot'))!, new Set())));
}
