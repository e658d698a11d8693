/** How the marks in the pages' content stand to each other and to the tags, also in the forms that the pages draw. */

import type { PDFDict, PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { type ContentOp, someContentOp, TEXT_SHOW_OPS } from '../../pdf/content/content-ops.ts';
import { dictEntry, operandText } from '../../pdf/content/operands.ts';
import { dictAt, dictOf, entryAt, hasName, numberAt } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import {
  MAX_SEARCH_DEPTH,
  pageResources,
  resourcesOf,
  tryDecodeStream,
  tryReadPage,
} from '../../pdf/resources/stream-content.ts';
import { readDocumentLanguage, textAt } from '../catalog-readers.ts';
import { hasTag, opensArtifact, opensSequence } from '../marked-content.ts';
import { PAINTING_OPERATORS } from '../structure-tables.ts';
import { elementFinders } from '../tagged-content.ts';
import { isLanguageTag } from './language-tag.ts';
import { namesLanguage } from './struct-tree.ts';

interface MarkFaults {
  /** Something is neither tagged nor an artifact. */
  isLoose: boolean;
  /** An artifact stands in tagged content, or the other way round. */
  isCrossed: boolean;
  /** A mark names a language that there can't be. */
  isMisnamed: boolean;
  /** Neither a mark nor a tag says which language a text is in. */
  isMute: boolean;
}

const SOUND: MarkFaults = { isLoose: false, isCrossed: false, isMisnamed: false, isMute: false };

interface Around {
  isTagged: boolean;
  isArtifact: boolean;
  namesLanguage: boolean;
}

/** What the operator that opens a marked-content sequence has under the key. `named` is the Properties dictionary. */
export function markText({ operands: [, properties] }: ContentOp, named: PDFDict | undefined, key: string) {
  const value = properties?.type === 'dict' ? dictEntry(properties.entries, key) : undefined;
  if (value) return operandText(value);
  return properties?.type === 'name' ? textAt(dictAt(named, properties.value), key) : undefined;
}

/** Only a span says what is read in place of its content. */
const saysText = (opening: ContentOp, named: PDFDict | undefined) =>
  hasTag(opening, 'Span') && ['ActualText', 'Alt', 'E'].some((key) => markText(opening, named, key));

class MarkReader {
  private readonly finders: ReturnType<typeof elementFinders>;
  /** The document's language holds everywhere; without one, each text has to name its own. */
  private readonly outside: Around;
  /** Forms are read once for each way in which they are drawn. */
  private readonly known = new Map<string, Map<PDFObject, MarkFaults>>();

  constructor(private readonly doc: PDFDocument) {
    this.finders = elementFinders(doc);
    this.outside = { isTagged: false, isArtifact: false, namesLanguage: !!readDocumentLanguage(doc)?.trim() };
  }

  read(
    content: Uint8Array,
    holder: PDFDict | undefined,
    resources: PDFDict | undefined,
    outer = this.outside,
    depth = 0,
  ): MarkFaults {
    const faults: MarkFaults = { ...SOUND };
    const elementOf = holder ? this.finders(holder, resources) : () => undefined;
    const named = dictAt(resources, 'Properties');
    const open: Around[] = [];
    let around = outer;
    someContentOp(content, (op) => {
      if (opensSequence(op)) {
        open.push(around);
        const element = elementOf(op);
        const isArtifact = opensArtifact(op);
        const language = markText(op, named, 'Lang');
        if (language !== undefined && !isLanguageTag(language)) faults.isMisnamed = true;
        const isCrossed = isArtifact ? around.isTagged || element : element && around.isArtifact;
        if (isCrossed) faults.isCrossed = true;
        around = {
          isTagged: around.isTagged || element !== undefined,
          isArtifact: around.isArtifact || isArtifact,
          namesLanguage: around.namesLanguage || !!language || (!!element && namesLanguage(element)),
        };
        if (!around.namesLanguage && saysText(op, named)) faults.isMute = true;
      } else if (op.operator === 'EMC') around = open.pop() ?? around;
      else if (PAINTING_OPERATORS.has(op.operator)) {
        const form = op.operator === 'Do' ? this.formOf(op, resources) : undefined;
        if (form) this.add(faults, this.readForm(form, resources, around, depth));
        else if (!around.isTagged && !around.isArtifact) faults.isLoose = true;
        if (TEXT_SHOW_OPS.has(op.operator) && !around.namesLanguage) faults.isMute = true;
      }
      return faults.isLoose && faults.isCrossed && faults.isMisnamed && (faults.isMute || this.outside.namesLanguage);
    });
    return faults;
  }

  private formOf({ operands: [name] }: ContentOp, resources: PDFDict | undefined): PDFObject | undefined {
    const drawn = name?.type === 'name' ? entryAt(dictAt(resources, 'XObject'), name.value) : undefined;
    return hasName(dictOf(drawn), 'Subtype', 'Form') ? drawn : undefined;
  }

  private add(faults: MarkFaults, { isLoose, isCrossed, isMisnamed, isMute }: MarkFaults): void {
    faults.isMisnamed ||= isMisnamed;
    faults.isLoose ||= isLoose;
    faults.isCrossed ||= isCrossed;
    faults.isMute ||= isMute;
  }

  private readForm(form: PDFObject, parent: PDFDict | undefined, around: Around, depth: number): MarkFaults {
    const way = `${around.isTagged} ${around.isArtifact}`;
    const known = this.known.get(way) ?? new Map<PDFObject, MarkFaults>();
    this.known.set(way, known);
    const found = known.get(form) ?? { ...SOUND };
    if (known.has(form)) return found;
    // Nobody knows what stands there, so it counts as untagged.
    if (depth > MAX_SEARCH_DEPTH) return { ...SOUND, isLoose: !around.isTagged && !around.isArtifact };
    // Ends the search in a form that draws itself.
    known.set(form, found);
    const dict = dictOf(form)!;
    const content = tryDecodeStream(this.doc, form) ?? new Uint8Array();
    // Its texts don't take over the language that holds around the form.
    const outer = { ...around, namesLanguage: this.outside.namesLanguage };
    this.add(found, this.read(content, dict, resourcesOf(dict, parent), outer, depth + 1));
    return found;
  }
}

export interface PageMarks {
  /** Numbers of pages, counted from 1. */
  loosePages: number[];
  crossedPages: number[];
  misnamedPages: number[];
  /** Whether some text is in no known language, the document's own left aside. */
  hasMuteText: boolean;
}

/** A page that can't be read counts as sound. */
export async function readPageMarks(doc: PDFDocument, signal?: AbortSignal): Promise<PageMarks> {
  const marks: PageMarks = { loosePages: [], crossedPages: [], misnamedPages: [], hasMuteText: false };
  const reader = new MarkReader(doc);
  const numbers = new Set<number>();
  for (const [index, page] of doc.getPages().entries()) {
    await breathe();
    signal?.throwIfAborted();
    // A copy of a page has its marks, but the tags only lead to the first.
    const number = numberAt(page.node, 'StructParents');
    const isCopy = number !== undefined && numbers.has(number);
    if (number !== undefined) numbers.add(number);
    const content = tryReadPage(page);
    if (!content) continue;
    const faults = reader.read(content, isCopy ? undefined : page.node, pageResources(page));
    if (faults.isLoose) marks.loosePages.push(index + 1);
    if (faults.isCrossed) marks.crossedPages.push(index + 1);
    if (faults.isMisnamed) marks.misnamedPages.push(index + 1);
    marks.hasMuteText ||= faults.isMute;
  }
  return marks;
}
