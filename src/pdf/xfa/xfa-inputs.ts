/** The inputs that the rendering engine draws for an XFA form, and the keys under which it keeps what is typed. */

import type { PDFDocumentProxy } from 'pdfjs-dist';

/** The engine's description of an element it draws. */
export interface DrawnNode {
  name: string;
  attributes?: Record<string, string | undefined>;
  children?: (DrawnNode | null)[];
}

/** Pages have names too, but what stands on them isn't named after them. */
export const nameInForm = ({ attributes }: DrawnNode) =>
  attributes?.class?.includes('xfaPage') ? undefined : attributes?.xfaName;

export function xfaInputs(doc: PDFDocumentProxy): DrawnNode[] {
  const inputsIn = (node: DrawnNode | null): DrawnNode[] =>
    node ? [...(node.attributes?.dataId ? [node] : []), ...(node.children ?? []).flatMap(inputsIn)] : [];
  return doc.isPureXfa ? inputsIn(doc.allXfaHtml as DrawnNode | null) : [];
}

/** The keys of the inputs by their names from the top of the form down. Rows have the same names. */
function keysByName(doc: PDFDocumentProxy): Map<string, string[]> {
  const found = new Map<string, string[]>();
  const walk = (node: DrawnNode | null, outer: string) => {
    const name = node && nameInForm(node);
    const dataId = node?.attributes?.dataId;
    const path = name ? `${outer}.${name}` : outer;
    if (dataId) found.set(path, [...(found.get(path) ?? []), dataId]);
    for (const child of node?.children ?? []) walk(child, path);
  };
  walk(doc.allXfaHtml as DrawnNode | null, '');
  return found;
}

/**
 * The engine's key for an input in another engine document of the same file. For XFA forms it makes up new keys whenever
 * it opens a file; only the order of the inputs stays. New rows come behind the others.
 */
export function keyInOther(from: PDFDocumentProxy, to: PDFDocumentProxy): (key: string) => string {
  const [old, now] = [from, to].map((doc) => xfaInputs(doc).map(({ attributes }) => attributes!.dataId!));
  const keys = new Map(old.length === now.length ? old.map((key, index) => [key, now[index]]) : []);
  if (old.length !== now.length) {
    const nowNamed = keysByName(to);
    for (const [name, named] of keysByName(from)) {
      const same = nowNamed.get(name) ?? [];
      // Which row has gone, nobody knows.
      if (same.length >= named.length) for (const [index, key] of named.entries()) keys.set(key, same[index]);
    }
  }
  return (key) => keys.get(key) ?? key;
}
