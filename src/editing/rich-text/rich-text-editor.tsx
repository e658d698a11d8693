/** The box in which people type and format text that goes onto a page. It writes nothing itself: its owner takes the runs. */

import { type CSSProperties, type KeyboardEvent, type Ref, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { classes } from '../../ui/controls/classes.ts';
import { settingsStore } from '../../workspace/settings/settings.ts';
import { drawableText } from './drawable-text.ts';
import { type BoxAlignment, editorKeyAction } from './editor-keys.ts';
import { editorOperations, type RichTextHandle } from './editor-operations.ts';
import { EditorSelection } from './editor-selection.ts';
import { htmlToRuns, runsToHtml } from './rich-html.ts';
import type { RichRun } from './rich-runs.ts';
import '../text-editors/text-editors.css';

export interface RichTextEditorProps {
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

export function RichTextEditor({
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
  select,
  selectAt,
  autoFocus = true,
}: RichTextEditorProps) {
  const boxRef = useRef<HTMLDivElement>(null);
  const handle = useRef<RichTextHandle>(null);
  const latest = useRef({ scale, onChange });
  latest.current.onChange = onChange;
  const spellcheck = settingsStore((settings) => settings.spellcheck);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the box is filled once, then it belongs to the person
  useLayoutEffect(() => {
    const box = boxRef.current!;
    const selection = new EditorSelection(box);
    box.innerHTML = runsToHtml(initial, scale);
    const report = () => latest.current.onChange(htmlToRuns(box, latest.current.scale));
    handle.current = editorOperations(box, selection, () => latest.current.scale, report);
    const remember = () => selection.remember();
    /** Where a control of the toolbar took the focus, typing goes on where it was. */
    const restore = () => {
      const range = selection.current();
      if (range && !selection.live()) selection.select(range);
    };
    document.addEventListener('selectionchange', remember);
    box.addEventListener('focus', restore);
    box.addEventListener('input', report);
    if (autoFocus) {
      box.focus({ preventScroll: true });
      const found = select ? (box.textContent ?? '').indexOf(select) : -1;
      if (selectAt) selection.selectCharacters(...selectAt);
      else if (select && found >= 0) selection.selectCharacters(found, found + select.length);
      else selection.selectAll();
    }
    return () => {
      document.removeEventListener('selectionchange', remember);
      box.removeEventListener('input', report);
      box.removeEventListener('focus', restore);
    };
  }, []);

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
        handle.current?.insertText(drawableText(event.clipboardData.getData('text/plain')));
      }}
      onDrop={(event) => {
        event.preventDefault();
        handle.current?.insertText(drawableText(event.dataTransfer.getData('text/plain')));
      }}
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing) return event.stopPropagation();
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
