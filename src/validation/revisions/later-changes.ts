/**
 * Tells what came between two states of a signed file: only signatures and form entries, comments as well, or more than
 * that. It lists what may differ and takes everything else for a change of the content.
 */

import { PDFArray, type PDFDict, PDFName, PDFNumber, type PDFObject, PDFRawStream, PDFRef } from '@cantoo/pdf-lib';
import { bytesEqual } from '../../formats/bytes.ts';
import { ANNOT_FLAGS } from '../../pdf/annotations/annotation-look.ts';
import { ALLOWS } from '../../pdf/certification.ts';
import { demand } from '../../pdf/library/cross-references.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { isEmptyBox } from './empty-box.ts';
import { isLegible } from './entry-style.ts';
import { CAPTIONS } from './field-display.ts';
import { bringsOwnFont } from './own-fonts.ts';
import { demandPlainObjects } from './plain-update.ts';
import type { ObjectView, Revision } from './revision.ts';
import { Comparison, type Exception, isText } from './same-objects.ts';
import { isEntered, lockOf } from './signed-entries.ts';
import { isStatement } from './statements.ts';
import { dictOf, inheritedIn, itemsOf, nameAt } from './view-entries.ts';
import { keepsFigures, partsBesideEntries } from './xfa-entries.ts';

/**
 * The steps of `ALLOWS`, and those beyond them: other values in fields that were filled in or locked when it was signed;
 * comments and stamps that hide, extend or replace what could be read then; and another content.
 */
export const CHANGES = { ...ALLOWS, refilled: 4, covering: 5, content: 6 };

interface Step {
  change: number;
  withComments: boolean;
  /** Also what was filled in or drawn on the pages when it was signed may differ. */
  ofSigned: boolean;
}

const STEPS: readonly Step[] = [
  { change: CHANGES.filling, withComments: false, ofSigned: false },
  { change: CHANGES.comments, withComments: true, ofSigned: false },
  { change: CHANGES.refilled, withComments: false, ofSigned: true },
  { change: CHANGES.covering, withComments: true, ofSigned: true },
];

type Value = PDFObject | undefined;

const IN_CATALOG = ['DSS', 'Extensions', 'Version', 'Metadata', 'Perms'];
/** A note about the program that wrote the object. */
const PRIVATE = ['ITXT', 'LastModified'];
const IN_FORM = ['SigFlags', 'DA', 'NeedAppearances', 'CO'];
const IN_ENTRY = ['V', 'RV', 'I', 'TI', 'AP', 'AS', 'MK', 'DA', 'M', 'Ff', 'F'];
const COMMENTS =
  'Text FreeText Line Square Circle Polygon PolyLine Highlight Underline Squiggly StrikeOut Caret Stamp Ink Popup'.split(
    ' ',
  );
/** Names that mean something in an annotation only: a dictionary may be a page's resources at the same time. */
const IN_COMMENT =
  'Rect AP AS M C IC BS BE Border QuadPoints InkList Vertices L LE LL LLE T RC DA DS Popup IRT RT State StateModel Subj CreationDate F NM Open Name CA RD CL IT Q Cap'.split(
    ' ',
  );

const ABOUT_STATEMENT = ['M', 'NM', 'Popup', 'Open'];
/** Of a field: signing often locks them. */
const READ_ONLY = 1;
/** Of a choice that shows only the chosen line. */
const COMBO = 1 << 17;

const ROUNDING = 1e-5;

/** Deeper trees are malformed. */
const MAX_DEPTH = 50;

interface Fields {
  signatures: Set<PDFDict>;
  /** Those that may be filled in or signed. Whoever signed one also signed how it looks. */
  open: Set<PDFDict>;
  /** Those among them that a signature locks. */
  locked: Set<PDFDict>;
}

/** Fields and their widgets. A field's type and value may stand in a field above it. */
function findFields(view: ObjectView): Fields {
  const found: Fields = { signatures: new Set(), open: new Set(), locked: new Set() };
  const seen = new Map<PDFDict, string>();
  const visit = (item: Value, above: { type?: string; name: string; isSigned: boolean }, depth: number) => {
    const field = dictOf(view, item);
    if (!field || seen.has(field) || depth > MAX_DEPTH) return;
    const own = decodePdfText(view.resolve(field.get(PDFName.of('T'))));
    const name = [above.name, own].filter(Boolean).join('.');
    seen.set(field, name);
    const type = nameAt(view, field, 'FT') ?? above.type;
    const isSigned = above.isSigned || (type === 'Sig' && !!view.resolve(field.get(PDFName.of('V'))));
    if (type === 'Sig') found.signatures.add(field);
    if (!isSigned) found.open.add(field);
    for (const kid of itemsOf(view, field.get(PDFName.of('Kids')))) visit(kid, { type, name, isSigned }, depth + 1);
  };
  const form = dictOf(view, dictOf(view, view.trailer('Root'))?.get(PDFName.of('AcroForm')));
  for (const field of itemsOf(view, form?.get(PDFName.of('Fields')))) visit(field, { name: '', isSigned: false }, 0);
  for (const signature of found.signatures) {
    if (found.open.has(signature)) continue;
    const isLocked = lockOf(view, signature);
    for (const field of found.open) {
      if (!found.signatures.has(field) && isLocked(seen.get(field)!)) found.locked.add(field);
    }
  }
  return found;
}

function findPages(view: ObjectView): Set<PDFDict> {
  const pages = new Set<PDFDict>();
  const seen = new Set<PDFDict>();
  const visit = (item: Value, depth: number) => {
    const node = dictOf(view, item);
    if (!node || seen.has(node) || depth > MAX_DEPTH) return;
    seen.add(node);
    const kids = node.get(PDFName.of('Kids'));
    if (!kids) pages.add(node);
    for (const kid of itemsOf(view, kids)) visit(kid, depth + 1);
  };
  visit(dictOf(view, view.trailer('Root'))?.get(PDFName.of('Pages')), 0);
  return pages;
}

const isComment = (view: ObjectView, annotation: PDFDict) =>
  COMMENTS.includes(nameAt(view, annotation, 'Subtype') ?? '');

/** What people may go on working with in the earlier state, and the signatures of the later one. */
interface Changeable {
  pages: Set<PDFDict>;
  fields: Set<PDFDict>;
  locked: Set<PDFDict>;
  comments: Set<PDFDict>;
  signatures: Set<PDFDict>;
}

function findChangeable(before: ObjectView, after: ObjectView): Changeable {
  const pages = findPages(before);
  const annotations = [...pages].flatMap((page) =>
    itemsOf(before, page.get(PDFName.of('Annots'))).flatMap((item) => dictOf(before, item) ?? []),
  );
  const { open, locked } = findFields(before);
  return {
    pages,
    fields: open,
    locked,
    comments: new Set(annotations.filter((annotation) => isComment(before, annotation))),
    signatures: findFields(after).signatures,
  };
}

class LaterChanges {
  private readonly comparison: Comparison;
  /** For what draws a page: an annotation that is listed as its font, too, may not differ. */
  private readonly drawing: Comparison;

  constructor(
    private readonly before: Revision,
    private readonly after: Revision,
    private readonly changeable: Changeable,
    private readonly step: Step,
  ) {
    this.comparison = new Comparison(before, after, 'place');
    this.drawing = new Comparison(before, after, 'place');
    for (const comparison of [this.comparison, this.drawing]) comparison.rounding = ROUNDING;
    this.comparison.anywhere = (...entry) => this.mayDiffer(...entry);
  }

  async demandNoOthers(): Promise<void> {
    const { before, after, comparison } = this;
    comparison.values(before.trailer('Encrypt'), after.trailer('Encrypt'));
    comparison.catalogs((key, a, b) => {
      if (key === 'AcroForm') this.forms(a, b);
      else if (key === 'Names' && this.step.withComments) this.names(a, b);
      else return IN_CATALOG.includes(key);
      return true;
    });
    await comparison.finish();
    await this.drawing.finish();
  }

  private mayDiffer(...[key, a, b, owner, laterOwner]: Parameters<Exception>): boolean {
    const { pages, fields, comments, signatures } = this.changeable;
    if (PRIVATE.includes(key)) return true;
    if (key === 'Resources') {
      this.drawing.values(a, b);
      return true;
    }
    if (pages.has(owner) && key === 'Annots') {
      const removable = [...comments].filter((comment) => this.step.ofSigned || !isStatement(this.before, comment));
      const mayGo = new Set(this.step.withComments ? removable : []);
      this.lists(a, b, (annotation) => this.isNewAnnotation(annotation), mayGo);
      return true;
    }
    if (this.step.withComments && comments.has(owner)) {
      if (!this.step.ofSigned && isStatement(this.before, owner)) return ABOUT_STATEMENT.includes(key);
      // A page has contents, too, and they are no text.
      return key === 'Contents' ? !(a instanceof PDFRef || b instanceof PDFRef) : IN_COMMENT.includes(key);
    }
    if (!fields.has(owner) || (!this.step.ofSigned && this.touchesEntry(key, a, b, owner, laterOwner))) return false;
    if (key === 'Kids') this.lists(a, b, (field) => signatures.has(field));
    return key === 'Kids' || IN_ENTRY.includes(key);
  }

  /** Another value in place of what was filled in, or anything that hides or reveals a field. */
  private touchesEntry(...[key, a, b, field, laterField]: Parameters<Exception>): boolean {
    const [old, now] = [this.before.resolve(a), this.after.resolve(b)];
    // Programs write the same text again in another encoding.
    if (isText(old) && isText(now) && decodePdfText(old) === decodePdfText(now)) return false;
    if (key === 'AP') {
      return (
        this.redrawsTick(field, laterField) ||
        this.redrawsList(field, laterField) ||
        this.redrawsInOwnFont(field, laterField)
      );
    }
    if (key === 'I') return !!old && String(old) !== String(now) && this.holdsEntry(field);
    if (this.blanksOut(key, field, laterField) || (key === 'DA' && this.changesFont(old, now, field))) return true;
    if (key === 'V' || key === 'AS') return this.changeable.locked.has(field) || isEntered(this.before, field, a);
    const changed = (old instanceof PDFNumber ? old.asNumber() : 0) ^ (now instanceof PDFNumber ? now.asNumber() : 0);
    // On paper, too, nothing that was filled in may be missing.
    const isOffPaper =
      (changed & ANNOT_FLAGS.print) !== 0 && !(now instanceof PDFNumber && now.asNumber() & ANNOT_FLAGS.print);
    if (key === 'F') return isOffPaper || (changed & (ANNOT_FLAGS.hidden | ANNOT_FLAGS.noView)) !== 0;
    if (key === 'Ff') return (changed & ~READ_ONLY) !== 0;
    const captions = (view: ObjectView, look: Value) =>
      CAPTIONS.map((name) => decodePdfText(view.resolve(dictOf(view, look)?.get(PDFName.of(name))))).join('\n');
    const turn = (view: ObjectView, look: Value) => {
      const angle = view.resolve(dictOf(view, look)?.get(PDFName.of('R')));
      return angle instanceof PDFNumber ? angle.asNumber() : 0;
    };
    const isTurnedOver = Math.abs(turn(this.before, a) - turn(this.after, b)) % 360 === 180;
    return key === 'MK' && (isTurnedOver || captions(this.before, a) !== captions(this.after, b));
  }

  /** Readers that draw the fields themselves take the letters of an entry from there. */
  private changesFont(style: Value, laterStyle: Value, field: PDFDict): boolean {
    const [name, laterName] = [style, laterStyle].map(
      (one) => /\/(\S+)\s+[\d.]+\s+Tf/.exec(decodePdfText(one) ?? '')?.[1],
    );
    if (!name || !laterName || name === laterName) return false;
    const [known, font] = [this.before, this.after].map((view) => {
      const form = dictOf(view, dictOf(view, view.trailer('Root'))?.get(PDFName.of('AcroForm')));
      return dictOf(view, dictOf(view, form?.get(PDFName.of('DR')))?.get(PDFName.of('Font')))?.get(
        PDFName.of(laterName),
      );
    });
    return known !== font && this.holdsEntry(field);
  }

  /** Nobody can see from a font of its own whether it shows a "9" for each "1". */
  private redrawsInOwnFont(field: PDFDict, laterField: PDFDict): boolean {
    return this.holdsEntry(field) && bringsOwnFont(this.before, this.after, laterField);
  }

  /** Readers that draw the fields themselves show white letters on white, or black ones on black. */
  private blanksOut(key: string, styled: PDFDict, laterStyled: PDFDict): boolean {
    if (key !== 'DA' && key !== 'MK') return false;
    return isLegible(this.before, styled) && !isLegible(this.after, laterStyled);
  }

  private holdsEntry(field: PDFDict): boolean {
    return isEntered(this.before, field, inheritedIn(this.before, field, 'V'));
  }

  /** A list shows all its lines, and marks the chosen one by its drawing only. */
  private redrawsList(field: PDFDict, laterField: PDFDict): boolean {
    const flags = this.before.resolve(inheritedIn(this.before, field, 'Ff'));
    const isList =
      nameAt(this.before, field, 'FT') === 'Ch' && !(flags instanceof PDFNumber && flags.asNumber() & COMBO);
    const drawing = (view: ObjectView, widget: PDFDict) => {
      const look = view.resolve(dictOf(view, widget.get(PDFName.of('AP')))?.get(PDFName.of('N')));
      return look instanceof PDFRawStream ? look.contents : undefined;
    };
    const [old, now] = [drawing(this.before, field), drawing(this.after, laterField)];
    return isList && !!old && !!now && !bytesEqual(old, now) && this.holdsEntry(field);
  }

  /** A box that nobody ticked or cleared looks as it did, or it would show the other of the two. */
  private redrawsTick(field: PDFDict, laterField: PDFDict): boolean {
    const state = nameAt(this.before, field, 'AS');
    if (!state || state !== nameAt(this.after, laterField, 'AS')) return false;
    const drawing = (view: ObjectView, widget: PDFDict) => {
      const looks = dictOf(view, dictOf(view, widget.get(PDFName.of('AP')))?.get(PDFName.of('N')));
      const look = view.resolve(looks?.get(PDFName.of(state)));
      return look instanceof PDFRawStream ? look : undefined;
    };
    const [old, now] = [drawing(this.before, field), drawing(this.after, laterField)];
    // Some forms leave it to readers to draw their boxes. Whoever does it draws what the box says.
    if (now && !old) return isEmptyBox(now) !== (state === 'Off');
    return !bytesEqual(old?.contents ?? new Uint8Array(), now?.contents ?? new Uint8Array());
  }

  private isNewAnnotation(annotation: PDFDict): boolean {
    if (['A', 'AA'].some((key) => annotation.has(PDFName.of(key)))) return false;
    return this.changeable.signatures.has(annotation) || (this.step.withComments && isComment(this.after, annotation));
  }

  /** What was there stays, in its order, but for what is `removable`. */
  private lists(a: Value, b: Value, isNew: (dict: PDFDict) => boolean, removable?: Set<PDFDict>): void {
    const [old, now] = [itemsOf(this.before, a), itemsOf(this.after, b)];
    const added = now.filter((item) => item instanceof PDFRef && !old.includes(item));
    for (const item of added) {
      const dict = dictOf(this.after, item);
      demand(dict && isNew(dict), `${item} is new`);
    }
    const left = old.filter((item) => {
      const dict = now.includes(item) ? undefined : dictOf(this.before, item);
      return !(dict && removable?.has(dict));
    });
    this.comparison.lists(
      left,
      now.filter((item) => !added.includes(item)),
    );
  }

  /** Programs keep the icons of their comments there. */
  private names(a: Value, b: Value): void {
    const [old, now] = [dictOf(this.before, a), dictOf(this.after, b)];
    for (const key of new Set([...(old?.keys() ?? []), ...(now?.keys() ?? [])])) {
      if (key !== PDFName.of('AP')) this.comparison.values(old?.get(key), now?.get(key));
    }
  }

  private forms(a: Value, b: Value): void {
    const [old, now] = [dictOf(this.before, a), dictOf(this.after, b)];
    demand(old && now, 'no form');
    this.comparison.dicts(old, now, (key, x, y) => {
      if (key === 'Fields') this.lists(x, y, (field) => this.changeable.signatures.has(field));
      else if (key === 'DR') this.resources(x, y, 0);
      else if (key === 'XFA') return this.xfa(x, y);
      else if (!this.step.ofSigned && this.blanksOut(key, old, now)) return false;
      return ['Fields', 'DR'].includes(key) || IN_FORM.includes(key);
    });
  }

  /** Programs add their fonts to a form. Those that it had decide how its fields look. */
  private resources(a: Value, b: Value, depth: number): void {
    const [old, now] = [dictOf(this.before, a), dictOf(this.after, b)];
    if (!old) return;
    demand(now, 'no resources');
    for (const key of old.keys()) {
      if (depth === 0) this.resources(old.get(key), now.get(key), 1);
      else this.comparison.values(old.get(key), now.get(key));
    }
  }

  private xfa(a: Value, b: Value): boolean {
    const [old, now] = [this.before.resolve(a), this.after.resolve(b)];
    if (!(old instanceof PDFArray && now instanceof PDFArray)) return false;
    if (!this.step.ofSigned && !keepsFigures(this.before, old, this.after, now)) return false;
    this.comparison.lists(partsBesideEntries(old), partsBesideEntries(now));
    return true;
  }
}

/** One of `CHANGES`. Also a state that can't be read counts as changed content. */
export async function changeBetween(before: Revision, after: Revision): Promise<number> {
  try {
    demandPlainObjects(before, after);
    const changeable = findChangeable(before, after);
    for (const step of STEPS) {
      const changes = new LaterChanges(before, after, changeable, step);
      const isAll = await changes.demandNoOthers().then(
        () => true,
        () => false,
      );
      if (isAll) return step.change;
    }
  } catch {
    // Lists or objects that readers could differ about.
  }
  return CHANGES.content;
}
