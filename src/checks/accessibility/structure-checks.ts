/** The checks that only make sense for a document with tags, after the Matterhorn Protocol. */

import { PDFDict, type PDFDocument } from '@cantoo/pdf-lib';
import { listWithMore } from '../../formats/list-text.ts';
import { indirectObjects } from '../../pdf/library/private-members.ts';
import { dictAt, dictsAt, entryAt, flagAt, hasName } from '../../pdf/objects/dict-entries.ts';
import { readXmpText, textAt } from '../catalog-readers.ts';
import { fontsWithoutUnicode } from '../font-usage.ts';
import { type Check, type CheckItem, fail, pass, repairable, runChecks } from './check-item.ts';
import { checkAnnotations, checkHeadings, checkNesting, checkScope, headingLevels } from './element-checks.ts';
import { findUntaggedContentPages } from './painted-pages.ts';
import { elementsOfType, lacksAlt, type StructTree, walkStructTree } from './struct-tree.ts';

interface Facts {
  doc: PDFDocument;
  tree: StructTree;
  untaggedPages: number[];
}

const CHECKS: Check<Facts>[] = [
  {
    id: 'ua-content',
    title: 'Inhalt in den Tags',
    rule: 'Matterhorn 01-005',
    run: ({ untaggedPages }) =>
      untaggedPages.length > 0
        ? repairable(
            fail(
              `Auf Seite ${listWithMore(untaggedPages)} steht Inhalt, der weder getaggt noch als Artefakt markiert ist.`,
            ),
          )
        : pass('Aller Inhalt ist getaggt oder als Artefakt markiert.'),
  },
  {
    id: 'ua-types',
    title: 'Strukturtypen',
    rule: 'Matterhorn 02-001, 02-003',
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
      return outcome && repairable(outcome);
    },
  },
  {
    id: 'ua-heading-kinds',
    title: 'Überschriftenarten',
    rule: 'Matterhorn 14-006',
    run: ({ tree }) =>
      elementsOfType(tree, 'H').length > 0 && headingLevels(tree).length > 0
        ? fail('Das Dokument mischt H mit H1 bis H6.')
        : undefined,
  },
  {
    id: 'ua-nesting',
    title: 'Aufbau von Tabellen und Listen',
    rule: 'Matterhorn 09-004, 09-005, 09-006',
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
      const names = fontsWithoutUnicode(doc);
      return names.length > 0
        ? repairable(fail(`Bei ${listWithMore(names)} lassen sich die Zeichen nicht als Text lesen (ToUnicode fehlt).`))
        : pass('Alle Schriften lassen sich als Unicode lesen.');
    },
  },
  {
    id: 'ua-xfa',
    title: 'XFA-Formular',
    rule: 'Matterhorn 25-001',
    run({ doc: { catalog } }) {
      if (flagAt(catalog, 'NeedsRendering')) return fail('Ein dynamisches XFA-Formular ist in PDF/UA nicht erlaubt.');
      if (!entryAt(dictAt(catalog, 'AcroForm'), 'XFA')) return undefined;
      return pass('Das Formular trägt XFA-Daten neben den Feldern; PDF/UA verlangt die Felder.');
    },
  },
  {
    id: 'ua-files',
    title: 'Eingebettete Dateien',
    rule: 'Matterhorn 21-001',
    run({ doc }) {
      const files = [...indirectObjects(doc).values()]
        .filter((object) => object instanceof PDFDict)
        .filter((dict) => hasName(dict, 'Type', 'Filespec'));
      const missing = files.filter((file) => !textAt(file, 'F') || !textAt(file, 'UF')).length;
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
      return [dictAt(layers, 'D'), ...dictsAt(layers, 'Configs')].every((config) => textAt(config, 'Name'))
        ? pass('Alle Konfigurationen der Ebenen haben Namen.')
        : repairable(fail('Eine Konfiguration der Ebenen hat keinen Namen.'));
    },
  },
  {
    id: 'ua-identification',
    title: 'PDF/UA-Kennzeichnung',
    rule: 'Matterhorn 06-003, 06-004',
    run({ doc }) {
      const xmp = readXmpText(doc);
      if (!xmp.includes('pdfuaid:part')) return undefined;
      return /<dc:title[\s>]/.test(xmp)
        ? pass('Das Dokument nennt PDF/UA und hat einen Titel in den Metadaten.')
        : fail('Das Dokument nennt PDF/UA, aber die XMP-Metadaten haben keinen Titel (dc:title).');
    },
  },
];

/** Nothing for a document without tags. */
export async function checkStructure(
  doc: PDFDocument,
  tree = walkStructTree(doc),
  signal?: AbortSignal,
): Promise<CheckItem[]> {
  if (!tree.root) return [];
  return runChecks(CHECKS, { doc, tree, untaggedPages: await findUntaggedContentPages(doc, signal) });
}
