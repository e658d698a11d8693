/** What a toolbar or a key does to the text in an editing box: to the selected words, or to all of it when nothing is selected. */

import type { FontFamily } from '../../pdf/fonts/standard-fonts.ts';
import { toggleBullets } from './bullet-list.ts';
import type { EditorSelection } from './editor-selection.ts';
import { EDITOR_FONT_STACKS, familyOfFontName, SMALLEST_SIZE } from './editor-tables.ts';
import { htmlToRuns, markingOf, runsToHtml, textOffset } from './rich-html.ts';
import { runsText } from './rich-runs.ts';

export type ToggleCommand = 'bold' | 'italic' | 'underline' | 'strikeThrough';

export type ToggleStates = Record<'bold' | 'italic' | 'underline' | 'strike', boolean>;

export interface RichTextHandle {
  focus(): void;
  selectAll(): void;
  format(command: ToggleCommand): void;
  /** "#rrggbb" */
  color(hex: string): void;
  /** Points. */
  setSize(points: number): void;
  family(family: FontFamily): void;
  /** Null outside of the box. */
  current(): { size: number | null; family: FontFamily | null };
  /** Every selected piece grows by so many points from its own size. */
  resize(step: number): void;
  highlight(color: string): void;
  script(script: 'super' | 'sub'): void;
  list(): void;
  clear(): void;
  copyFormat(): void;
  /** False when there is nothing to apply or nothing to apply it to. */
  pasteFormat(): boolean;
  state(): ToggleStates;
  hasSelection(): boolean;
  /** As if typed. */
  insertText(text: string): void;
  undo(): void;
  redo(): void;
}

/** One for the whole program, so that a look can be carried from one text to another. */
interface CopiedFormat {
  bold: boolean;
  italic: boolean;
  underline: boolean;
  strike: boolean;
  size: string;
  color: string;
  family: string;
  /** Empty for none. */
  highlight: string;
}

let copiedFormat: CopiedFormat | null = null;

/** An empty box takes on a look as well: a letter holds the place of what will be typed. Gives how to take it away. */
function holdPlace(box: HTMLElement, selection: EditorSelection): () => void {
  const [line, ...more] = box.querySelectorAll('br');
  if (box.textContent || more.length > 0) return () => {};
  if (line) line.replaceWith('x');
  else box.append('x');
  return () => {
    const letter = document.createTreeWalker(box, NodeFilter.SHOW_TEXT).nextNode() as Text;
    const place = new Range();
    const end = document.createElement('br');
    letter.replaceWith(end);
    place.setStartBefore(end);
    selection.select(place);
  };
}

interface EditorSteps {
  /** Whatever the operation does to the box is one change, to be reported and taken back as a whole. */
  asOne(operation: () => void): void;
  go(direction: -1 | 1): void;
}

/** `scale` gives screen pixels per point. */
export function editorOperations(
  box: HTMLElement,
  selection: EditorSelection,
  scale: () => number,
  steps: EditorSteps,
): RichTextHandle {
  const run = (command: string, value?: string) => document.execCommand(command, false, value);
  const isOn = (command: ToggleCommand) => selection.live() !== null && document.queryCommandState(command);

  /** True when the whole text is meant because nothing is selected. */
  const prepare = (): boolean => {
    const range = selection.current()?.cloneRange();
    box.focus();
    if (range) selection.select(range);
    const whole = !selection.isFilled();
    if (whole) selection.selectAll();
    run('styleWithCSS', 'true');
    return whole;
  };
  const change = (operation: () => void) =>
    steps.asOne(() => {
      const freePlace = holdPlace(box, selection);
      const whole = prepare();
      operation();
      if (whole) selection.placeCaretAtEnd();
      freePlace();
    });
  const style = (styles: Partial<CSSStyleDeclaration>, afresh?: boolean) =>
    change(() => selection.wrap((span) => Object.assign(span.style, styles), afresh));

  return {
    focus: () => box.focus(),
    selectAll: () => selection.selectAll(),
    format: (command) => change(() => run(command)),
    color: (hex) => change(() => run('foreColor', hex)),
    setSize: (points) => style({ fontSize: `${Math.max(SMALLEST_SIZE, points) * scale()}px` }),
    family: (family) => style({ fontFamily: EDITOR_FONT_STACKS[family] }),
    current: () => {
      const node = selection.live()?.startContainer;
      const element = node instanceof Element ? node : node?.parentElement;
      if (!element) return { size: null, family: null };
      const { fontSize, fontFamily } = getComputedStyle(element);
      return {
        size: Math.round((Number.parseFloat(fontSize) / scale()) * 2) / 2,
        family: familyOfFontName(fontFamily),
      };
    },
    resize: (step) =>
      change(() =>
        selection.wrap((span, parent) => {
          const size = Number.parseFloat(getComputedStyle(parent).fontSize) + step * scale();
          span.style.fontSize = `${Math.max(SMALLEST_SIZE * scale(), size)}px`;
        }),
      ),
    highlight: (color) => change(() => run('hiliteColor', color)),
    script: (script) => change(() => run(script === 'super' ? 'superscript' : 'subscript')),
    list: () =>
      steps.asOne(() => {
        const whole = prepare();
        const range = selection.current()!;
        const runs = htmlToRuns(box, scale());
        const { length } = runsText(runs);
        const from = whole ? 0 : textOffset(box, range.startContainer, range.startOffset);
        const to = whole ? length : textOffset(box, range.endContainer, range.endOffset);
        box.innerHTML = runsToHtml(toggleBullets(runs, from, to), scale());
        selection.placeCaretAtEnd();
      }),
    clear: () => style({}, true),
    copyFormat: () => {
      const node = selection.current()?.startContainer ?? box;
      const element = node instanceof HTMLElement ? node : node.parentElement!;
      const { fontWeight, fontStyle, textDecorationLine, fontSize, color, fontFamily } = getComputedStyle(element);
      copiedFormat = {
        bold: Number(fontWeight) >= 600,
        italic: fontStyle === 'italic',
        underline: textDecorationLine.includes('underline') || isOn('underline'),
        strike: textDecorationLine.includes('line-through') || isOn('strikeThrough'),
        size: fontSize,
        color,
        family: fontFamily,
        highlight: markingOf(element, box) ?? '',
      };
    },
    pasteFormat: () => {
      if (!copiedFormat || !selection.isFilled()) return false;
      const { bold, italic, underline, strike, size, color, family, highlight } = copiedFormat;
      const lines = [underline && 'underline', strike && 'line-through'].filter(Boolean).join(' ');
      const fontStyle = italic ? 'italic' : 'normal';
      const fontWeight = bold ? '700' : '400';
      style(
        {
          fontWeight,
          fontStyle,
          textDecoration: lines,
          fontSize: size,
          color,
          fontFamily: family,
          backgroundColor: highlight,
        },
        true,
      );
      return true;
    },
    state: () => ({
      bold: isOn('bold'),
      italic: isOn('italic'),
      underline: isOn('underline'),
      strike: isOn('strikeThrough'),
    }),
    hasSelection: () => selection.isFilled(),
    insertText: (text) => {
      run('insertText', text);
    },
    undo: () => steps.go(-1),
    redo: () => steps.go(1),
  };
}
