/** The checks that only make sense for a document with tags, after the Matterhorn Protocol. */

import { PDFArray, type PDFDict, type PDFDocument, type PDFObject } from '@cantoo/pdf-lib';
import { listWithMore } from '../../formats/list-text.ts';
import { dictAt, dictsAt, entryAt, flagAt, itemsOf } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { statedText } from '../catalog-readers.ts';
import { fontsWithoutUnicode } from '../font-usage.ts';
import { type Check, type CheckItem, fail, type Outcome, pass, repairable, runChecks } from './check-item.ts';
import { type PageMarks, readPageMarks } from './content-marks.ts';
import { checkAnnotations, checkHeadings, checkNesting, checkScope, headingLevels } from './element-checks.ts';
import { hasXmpTitle, namesPdfUa, unmetByDrawings, unmetByFile, unmetDemands } from './mark-demands.ts';
import { hasNamedLetters } from './readable-fonts.ts';
import { isEmbeddedFile } from './repair-structure.ts';
import { elementsOfType, lacksAlt, ownerOf, type StructTree, walkStructTree } from './struct-tree.ts';

/** Readers lay such a form out anew each time, without its tags. */
function isRenderedAlways(doc: PDFDocument, xfa: PDFObject | undefined): boolean {
  // XFA is either one stream or an array in which names and streams alternate. Without XFA the
  // list holds a single undefined, so `tryDecodeStream` has to cope with that and with parts that
  // are no streams.
  const parts = xfa instanceof PDFArray ? itemsOf(xfa) : [xfa];
  return parts.some((part) => {
    // XML comments go first, so that a setting which is merely commented out doesn't count.
    const text = new TextDecoder().decode(tryDecodeStream(doc, part)).replace(/<!--[\s\S]*?-->/g, '');
    // The prefix is optional: both `<dynamicRender>required` and `<xfa:dynamicRender> required`
    // match, while any other value leaves the form static.
    return /<(\w+:)?dynamicRender>\s*required/.test(text);
  });
}

/**
 * Gathered once and shared by all checks of a run. The marks take asynchronous reading, so they
 * are ready before the first check starts, and the checks themselves can stay synchronous.
 */
interface Facts {
  doc: PDFDocument;
  tree: StructTree;
  marks: PageMarks;
}

/**
 * A check that returns undefined doesn't apply and leaves no item. Wrapping an outcome in
 * `repairable` marks it as something `fixAccessibility` can be asked to mend under the same id, so
 * an id can't be renamed here alone.
 */
const CHECKS: Check<Facts>[] = [
  {
    id: 'ua-content',
    title: 'Inhalt in den Tags',
    rule: 'Matterhorn 01-005',
    // Just the first trouble found is told. A document with both loose and crossed content reports
    // the loose pages, and the crossed ones appear once those are in order.
    run({ marks: { loosePages, crossedPages, misnamedPages } }) {
      if (loosePages.length > 0)
        return repairable(
          fail(`Auf Seite ${listWithMore(loosePages)} steht Inhalt, der weder getaggt noch als Artefakt markiert ist.`),
        );
      if (crossedPages.length > 0)
        return repairable(
          fail(`Auf Seite ${listWithMore(crossedPages)} stecken Artefakte und getaggter Inhalt ineinander.`),
        );
      if (misnamedPages.length > 0)
        return repairable(
          fail(`Auf Seite ${listWithMore(misnamedPages)} nennt Inhalt eine Sprache, die es nicht gibt.`),
        );
      return pass('Aller Inhalt ist getaggt oder als Artefakt markiert.');
    },
  },
  {
    id: 'ua-types',
    title: 'Strukturtypen',
    rule: 'Matterhorn 02-001, 02-003',
    // A type may reach a standard one over several steps: Absatz to Para to P passes. One that is
    // mapped to itself leads nowhere and is listed.
    run: ({ tree: { unknownTypes } }) =>
      unknownTypes.size > 0
        ? repairable(
            fail(`Diese Tags sind weder Standard noch auf Standard abgebildet: ${listWithMore([...unknownTypes])}.`),
          )
        : pass('Alle Tags sind Standard oder über die Role Map darauf abgebildet.'),
  },
  {
    id: 'ua-suspects',
    title: 'Verdächtige Tags',
    rule: 'Matterhorn 01-007',
    // Not marked repairable, and without a pass: when the flag is missing there is nothing to
    // report.
    run: ({ doc }) =>
      flagAt(dictAt(doc.catalog, 'MarkInfo'), 'Suspects')
        ? fail('Das Dokument kennzeichnet seine Tags selbst als unzuverlässig (Suspects).')
        : undefined,
  },
  {
    id: 'ua-cycles',
    title: 'Aufbau des Tag-Baums',
    rule: 'ISO 32000-1 14.7',
    run: ({ tree }) => (tree.cycles ? fail('Ein Tag kommt im Baum mehrfach vor.') : undefined),
  },
  {
    id: 'ua-headings',
    title: 'Überschriftenebenen',
    rule: 'Matterhorn 14-002, 14-003',
    run({ tree }) {
      const outcome = checkHeadings(tree);
      // An undefined outcome has to stay undefined, or a document without headings would get an
      // item.
      return outcome && repairable(outcome);
    },
  },
  {
    id: 'ua-heading-kinds',
    title: 'Überschriftenarten',
    rule: 'Matterhorn 14-006',
    run({ tree }) {
      if (elementsOfType(tree, 'H').length === 0) return undefined;
      if (headingLevels(tree).length > 0) return repairable(fail('Das Dokument mischt H mit H1 bis H6.'));
      // Compares the owners by identity. Two H in one Sect give a list of two but a set of one,
      // and the smaller set betrays the shared owner. This relies on `ownerOf` returning the same
      // object for the same parent.
      const parents = elementsOfType(tree, 'H').map(ownerOf);
      return new Set(parents).size < parents.length
        ? repairable(fail('Ein Abschnitt hat mehrere Überschriften vom Typ H.'))
        : undefined;
    },
  },
  {
    id: 'ua-nesting',
    title: 'Aufbau von Tabellen und Listen',
    rule: 'Matterhorn 09-004, 09-005, 09-006',
    // Handed on as it comes, so whether this can be repaired is decided in `checkNesting`.
    run: ({ doc, tree }) => checkNesting(doc, tree),
  },
  { id: 'ua-scope', title: 'Tabellenköpfe', rule: 'Matterhorn 15-003', run: ({ doc, tree }) => checkScope(doc, tree) },
  {
    id: 'ua-formula',
    title: 'Formeln',
    rule: 'Matterhorn 17-002',
    run({ tree }) {
      const formulas = elementsOfType(tree, 'Formula');
      const missing = formulas.filter(lacksAlt).length;
      // Counts against all formulas, so one of two without a text reads "1 von 2". It isn't marked
      // repairable; the texts come in through `setFigureAlts`.
      if (missing > 0) return fail(`${missing} von ${formulas.length} Formeln haben keinen Alternativtext.`);
      return formulas.length > 0 ? pass('Alle Formeln haben einen Alternativtext.') : undefined;
    },
  },
  {
    id: 'ua-annotations',
    title: 'Kommentare, Links und Felder im Tag-Baum',
    rule: 'Matterhorn 28-002, 28-004, 28-009, 28-011',
    run({ doc, tree }) {
      const outcome = checkAnnotations(doc, tree);
      return outcome && repairable(outcome);
    },
  },
  {
    id: 'ua-unicode',
    title: 'Text als Unicode',
    rule: 'Matterhorn 31-027',
    run({ doc }) {
      // The strict question, without regard to letter names. If the second one below, which
      // excuses such fonts, finds none left, the outcome still fails but under the WCAG rule. The
      // message lists the fonts of the strict question in both cases.
      const names = fontsWithoutUnicode(doc);
      if (names.length === 0) return pass('Alle Schriften lassen sich als Unicode lesen.');
      const outcome = repairable(
        fail(`Bei ${listWithMore(names)} lassen sich die Zeichen nicht als Text lesen (ToUnicode fehlt).`),
      );
      // PDF/UA is content with the usual names of letters, which not all readers ask for.
      return fontsWithoutUnicode(doc, hasNamedLetters).length > 0 ? outcome : { ...outcome, rule: 'WCAG 1.3.1' };
    },
  },
  {
    id: 'ua-xfa',
    title: 'XFA-Formular',
    rule: 'Matterhorn 25-001',
    run({ doc }) {
      const { catalog } = doc;
      const xfa = entryAt(dictAt(catalog, 'AcroForm'), 'XFA');
      // Asked before the test for missing XFA, because NeedsRendering alone is enough to fail.
      if (flagAt(catalog, 'NeedsRendering') || isRenderedAlways(doc, xfa))
        return fail('Ein dynamisches XFA-Formular ist in PDF/UA nicht erlaubt.');
      if (!xfa) return undefined;
      return pass('Das Formular trägt XFA-Daten neben den Feldern; PDF/UA verlangt die Felder.');
    },
  },
  {
    id: 'ua-files',
    title: 'Eingebettete Dateien',
    rule: 'Matterhorn 21-001',
    run({ doc }) {
      const files: PDFDict[] = [];
      // Goes through the dictionaries of the whole document, as file references can hang on
      // annotations, elements or the catalog, and even one that nothing refers to is counted.
      walkDicts(doc, (dict) => {
        if (isEmbeddedFile(dict)) files.push(dict);
      });
      // A file that lacks either name counts once, also when both are missing.
      const missing = files.filter((file) => !statedText(file, 'F') || !statedText(file, 'UF')).length;
      if (missing > 0)
        return repairable(fail(`${missing} von ${files.length} Dateiverweisen fehlt der Dateiname in F und UF.`));
      return files.length > 0 ? pass('Alle eingebetteten Dateien haben Namen in F und UF.') : undefined;
    },
  },
  {
    id: 'ua-layers',
    title: 'Ebenen',
    rule: 'Matterhorn 20-001, 20-002',
    run({ doc }) {
      const layers = dictAt(doc.catalog, 'OCProperties');
      if (!layers) return undefined;
      // The default configuration comes first, then the others. A missing D turns into an empty
      // array, which `flat` removes, so a document with layers but no configuration passes.
      const configs = [dictAt(layers, 'D') ?? [], dictsAt(layers, 'Configs')].flat();
      // Names are asked for before AS, so a configuration with both troubles is first reported for
      // its name.
      if (!configs.every((config) => statedText(config, 'Name')))
        return repairable(fail('Eine Konfiguration der Ebenen hat keinen Namen.'));
      return configs.some((config) => entryAt(config, 'AS'))
        ? repairable(fail('Eine Konfiguration schaltet Ebenen von selbst um (AS).'))
        : pass('Alle Konfigurationen der Ebenen haben Namen.');
    },
  },
];

/** Only for a document that names PDF/UA: what marking would put in order is no fault before. */
async function checkMark(doc: PDFDocument, tree: StructTree): Promise<CheckItem[]> {
  if (!namesPdfUa(doc)) return [];
  // The title comes first: without dc:title the other unmet demands aren't listed, however many
  // there are.
  const run = (unmet: ReadonlySet<string>): Outcome => {
    if (!hasXmpTitle(doc))
      return fail('Das Dokument nennt PDF/UA, aber die XMP-Metadaten haben keinen Titel (dc:title).');
    return unmet.size > 0
      ? fail(`Das Dokument nennt PDF/UA, erfüllt aber nicht alles. Es fehlt: ${listWithMore([...unmet])}.`)
      : pass('Das Dokument nennt PDF/UA und hat einen Titel in den Metadaten.');
  };
  // Collected before the check runs, since looking at the drawings is asynchronous and `run`
  // isn't. The set drops a demand that several sources name.
  const unmet = new Set([...unmetDemands(doc, tree), ...(await unmetByDrawings(doc)), ...unmetByFile(doc)]);
  return runChecks(
    [
      {
        id: 'ua-identification',
        title: 'PDF/UA-Kennzeichnung',
        rule: 'Matterhorn 06-003, 06-004',
        run: () => repairable(run(unmet)),
      },
    ],
    undefined,
  );
}

/** Nothing for a document without tags. */
export async function checkTags(
  doc: PDFDocument,
  tree = walkStructTree(doc),
  signal?: AbortSignal,
): Promise<CheckItem[]> {
  // The marks are read just for a document with a tag root, which spares others the decoding of
  // every page.
  return tree.root ? runChecks(CHECKS, { doc, tree, marks: await readPageMarks(doc, signal) }) : [];
}

/** The tags, and whether the document is what its mark says. */
export async function checkStructure(
  doc: PDFDocument,
  tree = walkStructTree(doc),
  signal?: AbortSignal,
): Promise<CheckItem[]> {
  // Both parts share one tree. After a repair the caller has to pass a new one or leave it out,
  // since an old tree would describe the tags as they were. The signal reaches the reading of the
  // marks, not the check of the PDF/UA mark.
  return tree.root ? [...(await checkTags(doc, tree, signal)), ...(await checkMark(doc, tree))] : [];
}
