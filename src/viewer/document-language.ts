/** The language of a document's text, for spell checking and reading aloud. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useLoaded } from '../ui/use-loaded.ts';

const languages = new WeakMap<PDFDocumentProxy, Promise<string | undefined>>();

/** A language tag such as "de-DE"; nothing when the document names none. */
export function documentLanguage(proxy: PDFDocumentProxy): Promise<string | undefined> {
  const known = languages.get(proxy);
  if (known) return known;
  const reading = proxy.getMetadata().then(
    ({ info }) => (info as { Language?: string }).Language?.replace('_', '-') || undefined,
    () => undefined,
  );
  languages.set(proxy, reading);
  return reading;
}

/** View hook: the fallback until the language is known, and when there is none. */
export function useDocumentLanguage(proxy: PDFDocumentProxy, fallback = 'de'): string {
  return useLoaded(() => documentLanguage(proxy), [proxy], { keep: true }).value ?? fallback;
}
