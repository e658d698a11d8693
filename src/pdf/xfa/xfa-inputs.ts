/** The inputs that the rendering engine draws for an XFA form, and the keys under which it keeps what is typed. */

import type { PDFDocumentProxy } from 'pdfjs-dist';

/** The engine's description of an element it draws. */
export interface DrawnNode {
  name: string;
  attributes?: Record<string, string | undefined>;
  children?: (DrawnNode | null)[];
}

export function xfaInputs(doc: PDFDocumentProxy): DrawnNode[] {
  const inputsIn = (node: DrawnNode | null): DrawnNode[] =>
    node ? [...(node.attributes?.dataId ? [node] : []), ...(node.children ?? []).flatMap(inputsIn)] : [];
  return doc.isPureXfa ? inputsIn(doc.allXfaHtml as DrawnNode | null) : [];
}

/**
 * The engine's key for an input in another engine document of the same file. For XFA forms it makes up new keys whenever
 * it opens a file; only the order of the inputs stays.
 */
export function keyInOther(from: PDFDocumentProxy, to: PDFDocumentProxy): (key: string) => string {
  const [old, now] = [from, to].map((doc) => xfaInputs(doc).map(({ attributes }) => attributes!.dataId!));
  // With other inputs than before nobody knows which is which.
  const keys = new Map(old.length === now.length ? old.map((key, index) => [key, now[index]]) : []);
  return (key) => keys.get(key) ?? key;
}
