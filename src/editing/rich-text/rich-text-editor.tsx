/** The box in which people type and format text that goes onto a page. It writes nothing itself: its owner takes the runs. */

import { type CSSProperties, type KeyboardEvent, type Ref, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import { classes } from '../../ui/controls/classes.ts';
import { EditorHistory, historyDirection } from '../../viewer/selection/editor-history.ts';
import { caretRangeAt } from '../../viewer/selection/selection.ts';
import { settingsStore } from '../../workspace/settings/settings.ts';
import { wordAround } from '../direct/word-at-selection.ts';
import { drawableText } from './drawable-text.ts';
import { type BoxAlignment, editorKeyAction } from './editor-keys.ts';
import { editorOperations, type RichTextHandle } from './editor-operations.ts';
import { EditorSelection, goToLineEnd } from './editor-selection.ts';
import { htmlToRuns, runsToHtml } from './rich-html.ts';
import type { RichRun } from './rich-runs.ts';
import '../text-editors/text-editors.css';

export interface RichTextEditorProps<Look> {
  ref?: Ref<RichTextHandle>;
  /** Shown at first; later changes are not. */
  initial: readonly RichRun[];
  /** Screen pixels per point. */
  scale: number;
  /** Accessible name. */
  label: string;
  lang: string;
  style?: CSSProperties;
  styleClass?: string;
  onChange: (runs: RichRun[]) => void;
  /** Every key that the box doesn't take itself. */
  onKeyDown?: (event: KeyboardEvent<HTMLElement>) => void;
  onAlign?: (alignment: BoxAlignment) => void;
  /** True for a pasted text that the owner puts elsewhere. */
  takesPaste?: (text: string) => boolean;
  /**
   * What the owner keeps besides the text: Strg+Z takes back its changes too, and gives `onLook` what it was. None as long
   * as it isn't known.
   */
  look?: Look;
  onLook?: (look: Look) => void;
  /** Strg+Z when nothing is left to take back here. */
  onUndoBeyond?: () => void;
  /** Text to select at first; everything when it isn't found. */
  select?: string;
  /** Characters to select at first. */
  selectAt?: readonly [start: number, end: number];
  autoFocus?: boolean;
}

/** Sizes inside the box are pixels: they follow the zoom of the page. */
function rescale(box: HTMLElement, factor: number): void {
  for (const element of box.querySelectorAll<HTMLElement>('[style]')) {
    const { fontSize } = element.style;
    if (fontSize.endsWith('px')) element.style.fontSize = `${Number.parseFloat(fontSize) * factor}px`;
  }
}

const isAllSelected = (box: HTMLElement) => `${getSelection()}`.length >= box.textContent.trim().length;

export function RichTextEditor<Look>({
  ref,
  initial,
  scale,
  label,
  lang,
  style,
  styleClass,
  onChange,
  onKeyDown,
  onAlign,
  takesPaste,
  look,
  onLook,
  onUndoBeyond,
  select,
  selectAt,
  autoFocus = true,
}: RichTextEditorProps<Look>) {
  const boxRef = useRef<HTMLDivElement>(null);
  const handle = useRef<RichTextHandle>(null);
  const history = useRef<EditorHistory>(null);
  const latest = useRef({ scale, onChange, look, onLook, onUndoBeyond });
  Object.assign(latest.current, { onChange, look, onLook, onUndoBeyond });
  const spellcheck = settingsStore((settings) => settings.spellcheck);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the box is filled once, then it belongs to the person
  useLayoutEffect(() => {
    const box = boxRef.current!;
    const selection = new EditorSelection(box);
    box.innerHTML = runsToHtml(initial, scale);
    const report = () => latest.current.onChange(htmlToRuns(box, latest.current.scale));
    let isInStep = false;
    const go = (direction: -1 | 1) => {
      const state = history.current?.step(direction);
      if (!state) {
        if (direction < 0) latest.current.onUndoBeyond?.();
        return;
      }
      if (state.scale !== latest.current.scale) rescale(box, latest.current.scale / state.scale);
      // The text's looks are read against that of the box.
      if (state.look !== undefined) flushSync(() => latest.current.onLook?.(state.look as Look));
      history.current?.select();
      report();
    };
    const asOne = (operation: () => void) => {
      history.current?.keepSelection();
      isInStep = true;
      try {
        operation();
      } finally {
        isInStep = false;
      }
      history.current?.record();
      report();
    };
    handle.current = editorOperations(box, selection, () => latest.current.scale, { asOne, go });
    /** Where a control of the toolbar took the focus, typing goes on where it was. */
    const restore = () => {
      const range = selection.current();
      if (range && !selection.live()) selection.select(range);
    };
    const listening = new AbortController();
    const { signal } = listening;
    document.addEventListener('selectionchange', () => selection.remember(), { signal });
    box.addEventListener('focus', restore, { signal });
    // The second press of the double click that opened the editor. Browsers leave what is selected then as it is.
    const selectWord = (event: MouseEvent) => {
      const { startContainer: node, startOffset = 0 } = (isAllSelected(box) && caretRangeAt(event)) || {};
      if (!(node instanceof Text) || !box.contains(node)) return;
      const word = wordAround(node.data, startOffset);
      if (word) getSelection()!.setBaseAndExtent(node, word[0], node, word[1]);
    };
    box.addEventListener('dblclick', selectWord, { signal });
    box.addEventListener(
      'beforeinput',
      (event) => {
        const direction = historyDirection(event);
        if (direction) {
          event.preventDefault();
          go(direction);
        } else if (!isInStep) history.current?.keepSelection();
      },
      { signal },
    );
    box.addEventListener(
      'input',
      (event) => {
        if (isInStep) return;
        history.current?.recordInput(event);
        report();
      },
      { signal },
    );
    if (autoFocus) {
      box.focus({ preventScroll: true });
      const found = select ? (box.textContent ?? '').indexOf(select) : -1;
      if (selectAt) selection.selectCharacters(...selectAt);
      else if (select && found >= 0) selection.selectCharacters(found, found + select.length);
      else selection.selectAll();
    }
    history.current = new EditorHistory(box, selection, () => latest.current);
    return () => listening.abort();
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: an equal look is no change
  useLayoutEffect(() => history.current?.recordLook(), [JSON.stringify(look)]);

  useImperativeHandle(ref, () => handle.current!, []);

  useLayoutEffect(() => {
    const before = latest.current.scale;
    latest.current.scale = scale;
    if (before !== scale) rescale(boxRef.current!, scale / before);
  }, [scale]);

  return (
    // biome-ignore lint/a11y/useSemanticElements: a text area can't hold words of different looks
    <div
      ref={boxRef}
      role="textbox"
      aria-multiline="true"
      aria-label={label}
      tabIndex={0}
      contentEditable
      suppressContentEditableWarning
      spellCheck={spellcheck}
      lang={lang}
      style={style}
      className={classes('pv-text-edit cursor-text select-text outline-none', styleClass)}
      onPaste={(event) => {
        event.preventDefault();
        const text = event.clipboardData.getData('text/plain');
        if (!takesPaste?.(text)) handle.current?.insertText(drawableText(text));
      }}
      onDrop={(event) => {
        const text = event.dataTransfer.getData('text/plain');
        // A file belongs to the window, which opens it.
        if (!text) return;
        event.preventDefault();
        handle.current?.insertText(drawableText(text));
      }}
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing) return event.stopPropagation();
        if (event.key === 'End' && !event.ctrlKey && !event.metaKey && !event.altKey) {
          event.preventDefault();
          goToLineEnd(event.shiftKey ? 'extend' : 'move');
        }
        const action = handle.current && editorKeyAction(event, handle.current, onAlign);
        if (!action) return onKeyDown?.(event);
        event.preventDefault();
        event.stopPropagation();
        document.execCommand('styleWithCSS', false, 'true');
        action();
      }}
    />
  );
}
