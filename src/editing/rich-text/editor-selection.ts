/** The selection in an editing box. It is remembered, because a press on the toolbar may take it away. */

import { isBlock } from './rich-html.ts';

/**
 * Browsers go behind the blank at which a line wraps. What is typed there stands in front of the next line's first word,
 * without a gap.
 */
export function goToLineEnd(alter: 'move' | 'extend'): void {
  const selection = getSelection();
  selection?.modify(alter, 'forward', 'lineboundary');
  const { focusNode: node, focusOffset: offset = 0 } = selection ?? {};
  const isBehindWrap = node instanceof Text && /^\s[^\n]/.test(node.data.slice(Math.max(0, offset - 1)));
  if (isBehindWrap && offset > 0) selection?.modify(alter, 'backward', 'character');
}

/** The text that ends or begins right at a place between elements. */
function textBeside(container: Node, offset: number, side: 'before' | 'behind'): Text | null {
  let node: Node | null =
    container instanceof Element ? container.childNodes[side === 'before' ? offset - 1 : offset] : null;
  while (node instanceof Element) node = side === 'before' ? node.lastChild : node.firstChild;
  return node instanceof Text ? node : null;
}

/** Not every browser gives what is typed between two elements the look of the text beside it. */
function moveIntoText(range: Range): void {
  const { collapsed, startContainer, startOffset, endContainer, endOffset } = range;
  const last = textBeside(endContainer, endOffset, 'before');
  const first = collapsed && last ? null : textBeside(startContainer, startOffset, 'behind');
  if (last) range.setEnd(last, last.length);
  if (first) range.setStart(first, 0);
  if (collapsed) range.collapse(!last);
}

export class EditorSelection {
  /** The last selection that began in the box. */
  private saved: Range | null = null;

  constructor(private readonly box: HTMLElement) {}

  /** The platform's selection, when it lies in the box. */
  live(): Range | null {
    const selection = getSelection();
    if (!selection?.rangeCount || !this.box.contains(selection.anchorNode)) return null;
    return selection.getRangeAt(0);
  }

  remember(): void {
    const range = this.live();
    if (range) this.saved = range.cloneRange();
  }

  /** The live range, else the remembered one while it still lies in the box. */
  current(): Range | null {
    const live = this.live();
    if (live) return live;
    return this.saved && this.box.contains(this.saved.startContainer) ? this.saved : null;
  }

  /** Whether something is selected; also while the focus is in the toolbar. */
  isFilled(): boolean {
    const range = this.current();
    return !!range && !range.collapsed;
  }

  select(range: Range): void {
    moveIntoText(range);
    const selection = getSelection();
    selection?.removeAllRanges();
    selection?.addRange(range);
    this.saved = range.cloneRange();
  }

  selectAll(): void {
    const range = new Range();
    range.selectNodeContents(this.box);
    this.select(range);
  }

  placeCaretAtEnd(): void {
    const range = new Range();
    range.selectNodeContents(this.box);
    range.collapse(false);
    this.select(range);
  }

  /** Selects characters of the box's text nodes; line breaks count nothing. */
  selectCharacters(start: number, end: number): void {
    const range = new Range();
    range.selectNodeContents(this.box);
    const walker = document.createTreeWalker(this.box, NodeFilter.SHOW_TEXT);
    let before = 0;
    let begun = false;
    for (let node = walker.nextNode() as Text | null; node; node = walker.nextNode() as Text | null) {
      // Words begin in their own node: at the end of the one before, a line break between would be selected too.
      if (!begun && start + (start < end ? 1 : 0) <= before + node.length) {
        range.setStart(node, start - before);
        begun = true;
      }
      if (end <= before + node.length) {
        range.setEnd(node, end - before);
        break;
      }
      before += node.length;
    }
    if (!begun) range.collapse(false);
    this.select(range);
  }

  /** The selected text nodes, cut so that each holds nothing but selected text. */
  private cutOut(range: Range): Text[] {
    const { startContainer, startOffset, endContainer, endOffset } = range;
    const walker = document.createTreeWalker(this.box, NodeFilter.SHOW_TEXT);
    const nodes: Text[] = [];
    while (walker.nextNode()) {
      const node = walker.currentNode as Text;
      if (node.length > 0 && range.intersectsNode(node)) nodes.push(node);
    }
    return nodes.flatMap((node) => {
      if (node === endContainer && endOffset < node.length) node.splitText(endOffset);
      const selected = node === startContainer && startOffset > 0 ? node.splitText(startOffset) : node;
      return selected.length > 0 ? [selected] : [];
    });
  }

  /** Takes a piece out of all looks around it, which go on behind it. */
  private lift(piece: HTMLElement): void {
    for (let around = piece.parentElement!; around !== this.box && !isBlock(around); around = piece.parentElement!) {
      const rest = around.cloneNode() as HTMLElement;
      while (piece.nextSibling) rest.append(piece.nextSibling);
      around.after(piece);
      if (rest.hasChildNodes()) piece.after(rest);
      if (!around.hasChildNodes()) around.remove();
    }
  }

  /** Wraps every piece of the selection in a span of its own; `afresh` drops the looks that it has. */
  wrap(style: (span: HTMLElement, parent: HTMLElement) => void, afresh = false): void {
    const range = this.current();
    if (!range || range.collapsed) return;
    const spans = this.cutOut(range.cloneRange()).map((text) => {
      const span = document.createElement('span');
      style(span, text.parentElement!);
      text.replaceWith(span);
      span.append(text);
      if (afresh) this.lift(span);
      return span;
    });
    if (spans.length === 0) return;
    const wrapped = new Range();
    wrapped.setStart(spans[0].firstChild!, 0);
    const last = spans[spans.length - 1].firstChild as Text;
    wrapped.setEnd(last, last.length);
    this.select(wrapped);
  }
}
