/** Tests what the file's structure shows of PDF/UA-1 and WCAG 2.2. It only reads. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { listPagesWithMore } from '../../formats/list-text.ts';
import { readXmpPacket, xmpPropertyText } from '../../pdf/metadata/xmp-packet.ts';
import { readDisplayDocTitle, readDocumentLanguage, readDocumentTitle } from '../catalog-readers.ts';
import { listFonts } from '../font-usage.ts';
import { type Check, type CheckItem, fail, type Outcome, pass, repairable, runChecks, warn } from './check-item.ts';
import { isLanguageTag } from './language-tag.ts';
import { countLinksAndFields, type LinkFieldCounts } from './links-and-fields.ts';
import { hasXmpTitle } from './mark-demands.ts';
import { misstatedLanguage } from './misstated-language.ts';
import { findPicturePages } from './painted-pages.ts';
import { summarizeTags, type TagSummary, walkStructTree } from './struct-tree.ts';
import { checkStructure } from './structure-checks.ts';
import { areTextsInKnownLanguages } from './text-languages.ts';

/**
 * Gathered once in `checkAccessibility` and handed to every entry of `CHECKS`, so the checks
 * themselves run without waiting and take out just the facts they need.
 */
interface Facts extends TagSummary, LinkFieldCounts {
  doc: PDFDocument;
  pageCount: number;
  picturePages: number[];
  hasOutline: boolean;
  /** Asked only of a document that names no language of its own. */
  hasKnownLanguages: boolean;
  /** What the text is in, where the document names another language. */
  realLanguage?: string;
  /** Null for a document without restrictions. */
  permissions: Set<number> | null;
}

/**
 * Gives German names for the messages, such as „Englisch“ for `en`.
 */
const LANGUAGES = new Intl.DisplayNames('de', { type: 'language' });

/**
 * The last page count that needs no bookmarks: 20 pages give no item, 21 do.
 */
const LONG_DOCUMENT = 20;
/**
 * The tenth permission bit of an encrypted PDF, 1 << 9. `getPermissions` lists the flags that are
 * granted, so the lack of this one means a lock.
 */
const COPY_FOR_ACCESSIBILITY = 512;

/** For texts of nothing but blanks: PDF/UA is content with them, people aren't. */
const asHint = (outcome: Outcome, rule: string): Outcome => ({ ...outcome, verdict: 'warn', rule });

/**
 * A title passes only when it exists and the file also asks viewers to show it in place of the
 * file name.
 */
function checkTitle({ doc }: Facts): Outcome {
  // Newer files have their title only in the XMP packet, which is the one that readers show.
  const title = readDocumentTitle(doc) || xmpPropertyText(readXmpPacket(doc), 'dc:title')?.trim();
  // `trim` makes an XMP title of nothing but blanks count as none. The outcome then stays a `fail`
  // even where only the WCAG rule is named, unlike with `asHint`, which also lowers the verdict.
  if (!title) {
    const outcome = fail('Es gibt keinen Titel. Screenreader nennen sonst nur den Dateinamen.');
    // PDF/UA is content when there is a place for one.
    return hasXmpTitle(doc) && readDisplayDocTitle(doc) ? { ...outcome, rule: 'WCAG 2.4.2' } : outcome;
  }
  return readDisplayDocTitle(doc)
    ? pass(`„${title}“ wird in der Titelleiste angezeigt.`)
    : fail(`„${title}“ ist gesetzt, wird aber nicht statt des Dateinamens angezeigt.`);
}

/**
 * A tree alone doesn't pass, as the document must also be marked as tagged; the tree only changes
 * the message. The numbers of headings and tables are for information and don't touch the verdict.
 */
function checkTagged({ tagged, hasTree, headings, tables }: Facts): Outcome {
  if (tagged) {
    const headingText = headings === 1 ? 'eine Überschrift' : `${headings} Überschriften`;
    return pass(`Getaggt, ${headingText}, ${tables === 1 ? 'eine Tabelle' : `${tables} Tabellen`}.`);
  }
  const detail = hasTree
    ? 'Ein Tag-Baum ist da, das Dokument ist aber nicht als getaggt markiert.'
    : 'Das Dokument hat keine Tags. Ohne Struktur können Hilfsmittel Überschriften, Listen und Lesereihenfolge nicht erkennen. Parvela erzeugt sie aus dem Aufbau der Seiten; prüfe das Ergebnis. Am besten ist ein barrierefreies PDF aus der Quelle.';
  return repairable(fail(detail));
}

/**
 * The outcomes follow this order. `undefined` means that the document has nothing for the check to
 * judge. An outcome brings its own `rule` where only part of the entry's rules is broken. The
 * panel hands the ids of chosen items to the repair, so renaming one here affects that too.
 */
const CHECKS: Check<Facts>[] = [
  {
    id: 'title',
    title: 'Dokumenttitel',
    rule: 'PDF/UA-1 7.1, WCAG 2.4.2',
    run: (facts) => repairable(checkTitle(facts)),
  },
  {
    id: 'lang',
    title: 'Sprache',
    rule: 'PDF/UA-1 7.2, WCAG 3.1.1',
    // The order of the tests matters: a wrong language is looked at first, because its tag may be
    // perfectly valid and would pass the next test.
    run({ doc, hasKnownLanguages, realLanguage }) {
      const language = readDocumentLanguage(doc) ?? '';
      // PDF/UA is content with any language, so this can only be a hint.
      if (realLanguage) {
        // Only the two letters in front go in, so `en-US` is named „Englisch“, without the region.
        const name = LANGUAGES.of(realLanguage.slice(0, 2));
        const detail = `Als Hauptsprache steht „${language}“ im Dokument, der Text ist aber wohl auf ${name}. Vorlesen klingt dann falsch.`;
        return { ...repairable(warn(detail)), rule: 'WCAG 3.1.1' };
      }
      if (isLanguageTag(language)) return repairable(pass(`Hauptsprache: ${language}.`));
      // An entry of blanks only isn't quoted as an invalid tag; it goes on to the cases for a
      // missing language.
      if (language.trim()) return repairable(fail(`„${language}“ ist kein gültiges Sprachkürzel wie „de-DE“.`));
      // PDF/UA is content when each text names its language.
      return hasKnownLanguages
        ? { ...repairable(warn('Die Hauptsprache fehlt. Die Texte nennen ihre Sprache einzeln.')), rule: 'WCAG 3.1.1' }
        : repairable(fail('Die Hauptsprache fehlt. Vorlesen klingt dann falsch.'));
    },
  },
  { id: 'tagged', title: 'Tags', rule: 'PDF/UA-1 7.1, WCAG 1.3.1', run: checkTagged },
  {
    id: 'alt',
    title: 'Alternativtexte für Bilder',
    rule: 'PDF/UA-1 7.3, WCAG 1.1.1',
    run({ figures, figuresWithoutAlt, figuresWithBlankAlt }) {
      if (figures === 0) return undefined;
      if (figuresWithoutAlt > 0) {
        const outcome = fail(`${figuresWithoutAlt} von ${figures} Abbildungen haben keinen Alternativtext.`);
        // Equal counts mean that every missing text is a blank one. With 3 missing and 3 blank it
        // is a hint; with 3 missing and 2 blank, one picture has no text at all and it stays a
        // `fail`.
        return figuresWithoutAlt === figuresWithBlankAlt ? asHint(outcome, 'WCAG 1.1.1') : outcome;
      }
      return pass(
        figures === 1
          ? 'Die Abbildung hat einen Alternativtext.'
          : `Alle ${figures} Abbildungen haben einen Alternativtext.`,
      );
    },
  },
  {
    id: 'text',
    title: 'Echter Text',
    rule: 'WCAG 1.4.5',
    // Not marked as `repairable`: the remedy is text recognition, which the message names.
    run({ picturePages }) {
      if (picturePages.length === 0) return pass('Alle Seiten enthalten Text.');
      const verb = picturePages.length === 1 ? 'enthält' : 'enthalten';
      return fail(
        `Seite ${listPagesWithMore(picturePages)} ${verb} nur ein Bild. Mit der Texterkennung wird daraus lesbarer Text.`,
      );
    },
  },
  {
    id: 'fonts',
    title: 'Eingebettete Schriften',
    rule: 'PDF/UA-1 7.21.4',
    run({ doc }) {
      const fonts = listFonts(doc);
      // Several fonts can share a name, and the set lists each name once. The result is a `warn`,
      // so missing fonts don't keep the panel from offering the PDF/UA mark.
      const missing = [...new Set(fonts.filter(({ embedded }) => !embedded).map(({ name }) => name))];
      if (missing.length > 0)
        return warn(`Nicht eingebettet: ${missing.join(', ')}. Andere Geräte zeigen dann eine Ersatzschrift.`);
      return pass(
        fonts.length === 1 ? 'Die Schrift ist eingebettet.' : `Alle ${fonts.length} Schriften sind eingebettet.`,
      );
    },
  },
  {
    id: 'tabs',
    title: 'Tab-Reihenfolge',
    rule: 'PDF/UA-1 7.18.3, WCAG 2.4.3',
    // Concerns pages with annotations only; without such a page the item is left out.
    run: ({ pagesWithAnnotsWithoutTabs: pages }) =>
      pages.length > 0
        ? repairable(fail(`Auf Seite ${listPagesWithMore(pages)} folgt die Tab-Reihenfolge nicht der Struktur.`))
        : undefined,
  },
  {
    id: 'links',
    title: 'Linkbeschreibungen',
    rule: 'PDF/UA-1 7.18.5, WCAG 2.4.4',
    run({ links, linksWithoutText: missing, linksWithBlankText }) {
      if (links === 0) return undefined;
      if (missing > 0) {
        // `repairable` comes before `asHint`, which copies the outcome and replaces just verdict
        // and rule, so a hint can be repaired as well.
        const outcome = repairable(fail(`${missing} von ${links} Links haben keine Beschreibung.`));
        return missing === linksWithBlankText ? asHint(outcome, 'WCAG 2.4.4') : outcome;
      }
      return pass(links === 1 ? 'Der Link ist beschrieben.' : `Alle ${links} Links sind beschrieben.`);
    },
  },
  {
    id: 'fields',
    title: 'Beschriftung von Formularfeldern',
    rule: 'PDF/UA-1 7.18.1, WCAG 4.1.2',
    // Same reckoning as for links: 4 fields without a description, all 4 of them blank, give a
    // hint, and a single one with no text at all makes it a `fail`.
    run({ fields, fieldsWithoutTooltip: missing, fieldsWithBlankTooltip }) {
      if (fields === 0) return undefined;
      if (missing > 0) {
        const outcome = repairable(fail(`${missing} von ${fields} Feldern haben keine Beschreibung für Hilfsmittel.`));
        return missing === fieldsWithBlankTooltip ? asHint(outcome, 'WCAG 4.1.2') : outcome;
      }
      return pass(fields === 1 ? 'Das Feld ist beschriftet.' : `Alle ${fields} Felder sind beschriftet.`);
    },
  },
  {
    id: 'bookmarks',
    title: 'Lesezeichen',
    rule: 'WCAG 2.4.5',
    run({ pageCount, hasOutline }) {
      if (pageCount <= LONG_DOCUMENT) return undefined;
      return hasOutline
        ? pass('Lesezeichen erleichtern die Navigation.')
        : warn('Ein langes Dokument ohne Lesezeichen ist schwer zu überblicken.');
    },
  },
  {
    id: 'security',
    title: 'Zugriff für Hilfsmittel',
    rule: 'PDF/UA-1 7.16',
    // An unrestricted document has null here and gets no item, and neither does a restricted one
    // that grants the flag. There is no `pass` for this check.
    run: ({ permissions }) =>
      permissions && !permissions.has(COPY_FOR_ACCESSIBILITY)
        ? fail('Die Sicherheitseinstellungen sperren Text für Screenreader.')
        : undefined,
  },
];

/**
 * Added to every result whatever the file holds, so the list never looks as if the machine had
 * settled everything. Its verdict keeps it out of the panel's total.
 */
const BY_HAND: CheckItem = {
  id: 'manual',
  title: 'Lesereihenfolge, Farbe und Kontrast',
  rule: 'PDF/UA-1 7.2, WCAG 1.3.2, 1.4.3',
  verdict: 'manual',
  detail: 'Ob die Tags die richtige Reihenfolge haben und Farben genug Kontrast, muss ein Mensch prüfen.',
};

/** `doc` and `proxy` show the same bytes. */
export async function checkAccessibility(
  { doc, proxy }: { doc: PDFDocument; proxy: PDFDocumentProxy },
  signal?: AbortSignal,
  tree = walkStructTree(doc),
): Promise<CheckItem[]> {
  // These five don't need each other's results and run side by side. If one fails, the whole check
  // fails and no partial list comes out. They share `tree`, which a caller that has already walked
  // it can pass in to spare a second walk.
  const [picturePages, outline, permissions, structure, realLanguage] = await Promise.all([
    findPicturePages(doc, proxy, signal),
    proxy.getOutline(),
    proxy.getPermissions(),
    checkStructure(doc, tree, signal),
    misstatedLanguage(doc, proxy, tree),
  ]);
  // The engine gives null for a document without bookmarks, and an empty list counts the same. It
  // is worked out ahead of `facts` because the search for the languages of the texts needs it too.
  const hasOutline = Boolean(outline?.length);
  // The languages of the single texts are looked up only when the document names none: `&&` skips
  // that work otherwise, and the fact is then false.
  const facts: Facts = {
    ...summarizeTags(doc, tree),
    ...countLinksAndFields(doc),
    doc,
    pageCount: proxy.numPages,
    picturePages,
    hasOutline,
    hasKnownLanguages: !readDocumentLanguage(doc) && (await areTextsInKnownLanguages(doc, tree, hasOutline, signal)),
    realLanguage,
    permissions,
  };
  // The results of `checkStructure` are finished items and join after the table's own, with the
  // item for people last.
  return [...runChecks(CHECKS, facts), ...structure, BY_HAND];
}
