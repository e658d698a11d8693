/** Scripts, wherever an action may stand, and the actions that run by themselves. */

import { PDFArray, PDFDict, type PDFDocument, type PDFObject } from '@cantoo/pdf-lib';
import { deleteEntries, dictAt, entryAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { pruneUnreachableObjects } from '../../pdf/prune.ts';
import { allAnnots, fieldParents } from './erase-annotations.ts';
import { rewriteXfa } from './xfa-text.ts';

function isScript(action: PDFObject | undefined): boolean {
  if (!(action instanceof PDFDict)) return false;
  return hasName(action, 'S', 'JavaScript') || /^\s*javascript:/i.test(decodePdfText(entryAt(action, 'URI')));
}

function nextEntries(action: PDFDict): PDFObject[] {
  const next = entryAt(action, 'Next');
  return next instanceof PDFArray ? next.asArray() : next ? [action.get(pdfName('Next'))!] : [];
}

/** What followed a script moves into its place. Gives the number of scripts cut. */
function cutFromChain(action: PDFDict): number {
  const scripts = new Set<PDFDict>();
  const follow = (from: PDFDict): PDFObject[] =>
    nextEntries(from).flatMap((entry) => {
      const next = action.context.lookup(entry);
      if (!(next instanceof PDFDict) || !isScript(next)) return [entry];
      if (scripts.has(next)) return [];
      scripts.add(next);
      return follow(next);
    });
  const kept = follow(action);
  if (scripts.size === 0) return 0;
  if (kept.length > 0) action.set(pdfName('Next'), action.context.obj(kept));
  else deleteEntries(action, 'Next');
  return scripts.size;
}

const deleted = (dict: PDFDict | undefined, key: string) => (dict?.delete(pdfName(key)) ? 1 : 0);

function removeXfaScripts(doc: PDFDocument): number {
  let count = 0;
  const cut = () => {
    count++;
    return '';
  };
  // Outside the template an element of that name is a setting or somebody's data.
  rewriteXfa(doc, (xml) =>
    xml.replace(/<template\s[^>]*xfa-template.*<\/template\s*>/s, (template) =>
      template.replace(/<script(?=[\s/>])(?:[^>]*\/>|.*?<\/script\s*>)/gs, cut),
    ),
  );
  return count;
}

/** Gives the number of entries deleted. Links and jumps stay. */
export function removeScripts(doc: PDFDocument): number {
  let count = deleted(dictAt(doc.catalog, 'Names'), 'JavaScript');
  const actors = [
    doc.catalog,
    ...doc.getPages().map(({ node }) => node),
    ...allAnnots(doc),
    ...fieldParents(doc).keys(),
  ];
  for (const dict of actors) count += deleted(dict, 'AA');
  deleteEntries(dictAt(doc.catalog, 'AcroForm'), 'CO');
  // What hung on these entries is not to be counted again.
  pruneUnreachableObjects(doc);
  walkDicts(doc, (dict, stream) => {
    if (isScript(dict)) return;
    count += cutFromChain(dict);
    for (const key of dict.keys()) if (isScript(dict.lookup(key)) && dict.delete(key)) count++;
    // Videos and 3D models bring scripts under keys of their own.
    if (hasName(dict, 'S', 'Rendition')) count += deleted(dict, 'JS');
    if (stream) count += deleted(dict, 'OnInstantiate');
  });
  return count + removeXfaScripts(doc);
}
