/** A document's tags as two readers see them that know nothing of how they were written. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { runJudge } from './judge.ts';

interface TreeNode {
  role?: string;
  id?: string;
  children?: TreeNode[];
}

interface TaggedPage {
  /** One line for each element that holds content, such as "Table/TR/TH Menge". */
  outline: string[];
  /** The marked-content ids in the order of the content. */
  ids: string[];
  /** The text outside of artifacts, and the text inside. */
  content: string;
  artifacts: string;
}

/** Through the rendering engine. */
export async function readTaggedPage(proxy: PDFDocumentProxy, pageNumber: number): Promise<TaggedPage> {
  const page = await proxy.getPage(pageNumber);
  const result: TaggedPage = { outline: [], ids: [], content: '', artifacts: '' };
  const texts = new Map<string | undefined, string>();
  const open: { id?: string; tag?: string }[] = [];
  for (const item of (await page.getTextContent({ includeMarkedContent: true })).items) {
    if ('str' in item) {
      const id = open.findLast((sequence) => sequence.id)?.id;
      texts.set(id, (texts.get(id) ?? '') + item.str);
      result[open.some(({ tag }) => tag === 'Artifact') ? 'artifacts' : 'content'] += item.str;
    } else if (item.type === 'endMarkedContent') open.pop();
    else {
      open.push(item);
      if (item.id) result.ids.push(item.id);
    }
  }
  const visit = ({ role, children = [] }: TreeNode, above: string[]) => {
    const path = role === 'Root' || role === 'Document' ? above : [...above, role ?? ''];
    const own = children.filter((child) => !child.role).map(({ id }) => texts.get(id)?.trim() ?? '');
    if (own.length > 0) result.outline.push(`${path.join('/')} ${own.join(' ')}`.trim());
    for (const child of children) if (child.role) visit(child, path);
  };
  visit((await page.getStructTree()) ?? {}, []);
  return result;
}

/** The text that poppler finds in the tree. */
export async function popplerStructure(bytes: Uint8Array): Promise<string> {
  const { stdout } = await runJudge('pdfinfo', ['-struct-text', 'a.pdf'], { 'a.pdf': bytes });
  return Array.from(stdout.matchAll(/^ *"(.*?)"$/gms), ([, text]) => text).join('\n');
}
