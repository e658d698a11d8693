/** The whole automatic repair: the plain fixes, then tags for a document that has none. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { stripExtension } from '../../formats/file-names.ts';
import { titleFromName } from '../../pdf/metadata/title-from-name.ts';
import { runningLinesFor } from '../../pdf/text/page-blocks.ts';
import { documentLanguage } from '../../viewer/document-language.ts';
import type { TaskContext } from '../../workspace/documents/document-task.ts';
import { guessLanguage } from '../guess-language.ts';
import { autoTag, hasStructTree, type TaggingCounts } from '../tagging/auto-tag.ts';
import { tagLooseContent } from '../tagging/tag-loose-content.ts';
import { readTextAhead, textOfPage } from '../text-ahead.ts';
import { completeUnicode } from './complete-unicode.ts';
import { FALLBACK_LANGUAGE, fixAccessibility } from './fix-accessibility.ts';
import { isLanguageTag } from './language-tag.ts';
import { mendMarked } from './mark-pdf-ua.ts';
import { firstWords, misstatedLanguage } from './misstated-language.ts';

/** `proxy` shows the pages of `doc`. Gives the counts when it has tagged. */
export async function repairAccessibility(
  doc: PDFDocument,
  { name, proxy }: { name: string; proxy: PDFDocumentProxy },
  ids: readonly string[],
  context?: Partial<TaskContext>,
): Promise<TaggingCounts | undefined> {
  // Some documents write "de_DE"; with the hyphen it can count as a language tag and be kept
  // instead of being guessed anew.
  const stated = (await documentLanguage(proxy))?.trim().replace(/_/g, '-') ?? '';
  // A valid tag stays unless the text of the first pages plainly speaks against it: en-US over
  // German text gives way to the language found. Without a valid tag the same pages are guessed
  // from, and the fallback serves when they don't tell enough.
  const lang = isLanguageTag(stated)
    ? ((await misstatedLanguage(doc, proxy)) ?? stated)
    : (guessLanguage(await firstWords(proxy)) ?? FALLBACK_LANGUAGE);
  // Settled before anything is changed, as it widens the list of fixes here and decides at the end
  // whether tagging runs and counts are returned.
  const isNew = ids.includes('tagged') && !hasStructTree(doc);
  // Their findings only follow once there are tags.
  const wanted = isNew ? [...ids, 'ua-layers', 'ua-unicode', 'ua-files'] : ids;
  const defaults = { title: await titleFromName(doc, stripExtension(name)), lang };
  fixAccessibility(doc, wanted, defaults);
  if (wanted.includes('ua-unicode')) await completeUnicode(doc);
  if (wanted.includes('ua-content')) {
    await tagLooseContent(doc, (pageIndex) => textOfPage(proxy, pageIndex), await runningLinesFor(proxy));
    // New headings may stand between old ones.
    fixAccessibility(doc, ['ua-headings'], defaults);
  }
  // Comes after the fixes above, so that it tidies the tags they leave behind. Unlike `markPdfUa`,
  // it drops the sentences about fonts that stay at fault, so these don't end the repair.
  if (wanted.includes('ua-identification')) await mendMarked(doc);
  if (!isNew) return undefined;
  // Not awaited: the reading starts here, and `autoTag` asks for each page's text through its
  // callback.
  readTextAhead(proxy, context?.signal);
  return autoTag(doc, (pageIndex) => textOfPage(proxy, pageIndex), await runningLinesFor(proxy), context);
}
