/** The text of a dynamic XFA form with what was entered. Its pages exist only as the engine draws them. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import type { PageBlock } from '../../pdf/text/page-blocks.ts';
import { drawXfaPage } from '../../pdf/xfa/xfa-layer.ts';

const CONTROLS = 'input, textarea, select, button';

/**
 * Gives an empty string for passwords and buttons, which then add only a blank to their paragraph.
 * Ticks become the box characters that `splitSentences` turns into "angekreuzt" or "nicht
 * angekreuzt".
 */
function entryOf(control: Element): string {
  if (control instanceof HTMLSelectElement) return [...control.selectedOptions].map(({ text }) => text).join(', ');
  if (control instanceof HTMLTextAreaElement) return control.value;
  if (!(control instanceof HTMLInputElement) || control.type === 'password') return '';
  if (control.type === 'checkbox' || control.type === 'radio') return control.checked ? '☒' : '☐';
  return control.value;
}

/**
 * Looks at inline styles only. A hidden element is rejected together with all it contains.
 */
const isHidden = (node: Node) =>
  node instanceof HTMLElement && (node.style.visibility === 'hidden' || node.style.display === 'none');

/** Each field with its caption as one paragraph. */
export async function readXfaBlocks(proxy: PDFDocumentProxy, pageNumber: number): Promise<PageBlock[]> {
  const page = await proxy.getPage(pageNumber);
  const content = await page.getXfa();
  if (!content) return [];
  const drawn = drawXfaPage(proxy, content, page.getViewport({ scale: 1 }), 'display');
  const paragraphs = new Map<Element, string[]>();
  const walker = document.createTreeWalker(drawn, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) => {
    // Rejecting drops the whole subtree, skipping only the node itself. Options and the text
    // inside a textarea or button must be rejected here, or they would be read in addition to what
    // `entryOf` gives.
    if (isHidden(node) || node.parentElement?.matches(CONTROLS)) return NodeFilter.FILTER_REJECT;
    const isRead = node instanceof Text || (node as Element).matches(CONTROLS);
    return isRead ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP;
  });
  while (walker.nextNode()) {
    const node = walker.currentNode;
    const parent = node.parentElement!;
    // Text outside a field or `p` is grouped by its direct parent. The map keeps the order in
    // which paragraphs were first met.
    const paragraph = parent.closest('.xfaField, p') ?? parent;
    const text = node instanceof Text ? node.data : entryOf(node as Element);
    paragraphs.set(paragraph, [...(paragraphs.get(paragraph) ?? []), text]);
  }
  // Paragraphs with nothing but blanks are dropped.
  return [...paragraphs.values()].flatMap((texts) => {
    const text = texts.join(' ').replace(/\s+/g, ' ').trim();
    return text ? { kind: 'paragraph', text, top: 0 } : [];
  });
}
