/** The editor for text that the page already has: a box exactly over the old lines, in their own font and size. */

import { Check, Minus, Trash2, X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { rgbToHex } from '../../pdf/geometry/colors.ts';
import { notify } from '../../ui/notify.ts';
import { isTypingTarget } from '../../ui/shortcut.ts';
import { useDocumentLanguage } from '../../viewer/document-language.ts';
import { usePageMovements } from '../../viewer/overlays/drawn-pages.ts';
import { offsetInContainer } from '../../viewer/overlays/overlay-root.ts';
import { replayTypeAhead } from '../../viewer/page-view/text-boxes/type-ahead.ts';
import { getPageView, getViewer, type PageView } from '../../viewer/registry.ts';
import { undoBefore } from '../../viewer/undo-commands.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { baselineInLine, fontShorthand, measureWidth, widestWordWidth } from '../placement/draft-measure.ts';
import { moveOnPage, moveOnScreen } from '../placement/placement-geometry.ts';
import { drawableText } from '../rich-text/drawable-text.ts';
import type { BoxAlignment } from '../rich-text/editor-keys.ts';
import type { RichTextHandle } from '../rich-text/editor-operations.ts';
import { EDITOR_FONT_STACKS } from '../rich-text/editor-tables.ts';
import { runsText } from '../rich-text/rich-runs.ts';
import { RichTextEditor } from '../rich-text/rich-text-editor.tsx';
import { EditorFrame } from '../text-editors/editor-frame.tsx';
import { BarButton, FormatToolbar } from '../text-editors/format-toolbar.tsx';
import { FrameHandles } from '../text-editors/frame-handles.tsx';
import { isKnownToFail, offerGivenUpText } from '../text-editors/kept-texts.ts';
import { LineSpacingButton } from '../text-editors/line-spacing-button.tsx';
import { isWindowKey } from '../text-editors/window-keys.ts';
import {
  changeOf,
  closeLineEdit,
  editSingleLine,
  followNewVersion,
  type LineEdit,
  lineEditStore,
  patchLineEdit,
  reopenLineEdit,
} from './line-edit.ts';
import { ABOVE, averageLinePitch, endsAtEdge, indents, type LineBox, linesScreenBox } from './line-screen-box.ts';
import { paperColorAt } from './page-color.ts';

export function LineEditor({ doc }: { doc: OpenDocument }) {
  const { edit, serial } = lineEditStore();
  if (edit?.documentId !== doc.id) return null;
  // A changed serial gives React a new key, so the editor mounts afresh. The edit as it was
  // opened, the last known box and the colour of the cover are all kept per mount and would
  // otherwise carry over.
  return <OpenLineEditor key={serial} doc={doc} edit={edit} />;
}

/** The engine's code for a page that is drawn. */
const DRAWN = 3;

/**
 * Share of the spare width by which a line that does not wrap is shifted. If the old line was
 * 100px wide and the text now needs 140px, centred text moves by (100 - 140) * 0.5 = -20px and
 * right-aligned text by -40px. Other alignments have no entry and stay put.
 */
const GROWTH: Partial<Record<BoxAlignment, number>> = { center: 0.5, right: 1 };

const apply = () => void closeLineEdit('apply');

/** Enter ends a single line. Who types on wanted another one below it, and those letters go nowhere. */
function explainNextLetter(): void {
  // One signal removes both listeners, so the hint can appear at most once, and only for the very
  // next key. The Enter that leads here is already past the capture phase on the window and does
  // not count as that key.
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  const onKey = (event: globalThis.KeyboardEvent) => {
    // Shift comes before a capital letter and must not use up the one chance.
    if (event.key === 'Shift') return;
    listening.abort();
    // Exactly one character that is not a blank. Named keys such as "Tab" have several letters and
    // fail the pattern; the u flag lets a character outside the basic plane count as one.
    const isLetter = /^[^\s]$/u.test(event.key) && !event.ctrlKey && !event.metaKey && !event.altKey;
    if (isLetter && !isTypingTarget(event))
      notify.info('Enter hat den Text übernommen. Eine neue Zeile beginnst du mit Umschalt und Enter.');
  };
  window.addEventListener('keydown', onKey, options);
  window.addEventListener('pointerdown', () => listening.abort(), options);
}

function cancel(): void {
  const { edit } = lineEditStore.getState();
  // The offer keeps this edit in its closure, so the changed text can be reopened after the store
  // has let go of it.
  if (edit && changeOf(edit)) offerGivenUpText(edit.documentId, () => reopenLineEdit(edit));
  void closeLineEdit('cancel');
}

/** `shown` is the edit as its editor opened. */
function undoBeforeLine(shown: LineEdit): void {
  const { edit } = lineEditStore.getState();
  if (!edit) return;
  // Without a change, the editor closes and the undo goes on to the document. With changes, only
  // an edit that was opened with runs and still has the same initial text is given up; in the
  // remaining case nothing happens here.
  if (!changeOf(edit)) void undoBefore(edit.documentId, () => closeLineEdit('cancel'));
  // What came back as a whole is also taken back as a whole, unless it was saved meanwhile.
  else if (shown.runs && edit.initial === shown.initial) cancel();
}

/** Shares of the text size. More between the letters is no matter of their widths: then the blanks are wider. */
const LETTER_SPACING_MAX = 0.02;
const BLANK_SPACING_MAX = 3;
/** Blanks that give up more would leave the words without a gap. */
const BLANK_LOSS_MAX = 0.1;

/** The engine's name of the font that most letters are in. */
function commonFont(lines: LineEdit['lines'], items: LineEdit['items']): string {
  // Counted by characters, not by items, so many short pieces in another font do not outweigh one
  // long one. On a tie the font met first wins, as the sort is stable; with no items the first
  // line's font is used.
  const counts = new Map<string, number>();
  for (const item of lines.flatMap((line) => line.items.flatMap((index) => items[index] ?? []))) {
    counts.set(item.fontName, (counts.get(item.fontName) ?? 0) + item.str.length);
  }
  return [...counts].sort(([, a], [, b]) => b - a)[0]?.[0] ?? lines[0].fontName;
}

/** The page's own font as the engine has loaded it, and the spacing that makes the box as wide as the old lines. */
function ownLook({ lines, items, style }: LineEdit, fontPx: number) {
  const stack = `"${commonFont(lines, items)}", ${EDITOR_FONT_STACKS[style.font.family]}`;
  const cssFont = fontShorthand(style.font, fontPx, stack);
  const letters = lines.reduce((total, { text }) => total + text.length, 0);
  // Splitting gives one piece more than there are blanks: "a b c" gives 3 pieces and 2 blanks.
  const blanks = lines.reduce((total, { text }) => total + text.split(' ').length - 1, 0);
  const natural = lines.reduce((total, { text }) => total + measureWidth(text, cssFont), 0);
  // The lines' widths are in points and the measured ones in pixels. Widths of 200 and 100 at size
  // 10, shown at 15px, make 300 * 1.5 = 450px.
  const real = lines.reduce((total, { width }) => total + width, 0) * (fontPx / lines[0].size);
  const perLetter = letters > 0 ? (real - natural) / letters : 0;
  const perBlank = blanks > 0 ? (real - natural) / blanks : 0;
  const isSpaced = lines.some(({ letterGap }) => letterGap);
  // Decides which gaps take up the difference. At 15px, with 60 letters, 10 blanks and 30px to
  // fill, a letter would get 0.5px, above the limit of 0.3px, so the blanks get 3px each. With
  // only 6px to fill it is 0.1px a letter, and the letters take it.
  const isLetters =
    isSpaced ||
    blanks === 0 ||
    Math.abs(perLetter) < LETTER_SPACING_MAX * fontPx ||
    perBlank < -BLANK_LOSS_MAX * fontPx;
  // At most one of the two spacings is not zero. A difference too large for the chosen kind is
  // dropped altogether; letter spacing that the lines themselves had is exempt from that limit.
  return {
    stack,
    cssFont,
    letterSpacing: isLetters && (isSpaced || Math.abs(perLetter) < 0.12 * fontPx) ? perLetter : 0,
    wordSpacing: !isLetters && Math.abs(perBlank) < BLANK_SPACING_MAX * fontPx ? perBlank : 0,
  };
}

function OpenLineEditor({ doc, edit }: { doc: OpenDocument; edit: LineEdit }) {
  const language = useDocumentLanguage(doc.proxy);
  const editor = useRef<RichTextHandle>(null);
  /** As it was opened. */
  const [shown] = useState(edit);
  const { page, lines, paragraph, style, dx, dy, width, align, initial } = edit;
  usePageMovements(doc.id);

  const viewer = getViewer(doc.id);
  const view = getPageView(viewer, page);
  /** While an edit swaps the pages, the text stays where it was. */
  const last = useRef<{ box: LineBox; view: PageView } | null>(null);
  // Written during the render, because the lines below already need it. Without a view the
  // previous box remains.
  if (viewer && view) {
    const offset = offsetInContainer(viewer.container, view.div);
    last.current = { box: linesScreenBox(view.viewport, lines, offset), view };
  }
  // The size in points only stands in until a first box is known; nothing is drawn in that case.
  const fontPx = last.current?.box.fontPx ?? lines[0].size;
  const own = ownLook(edit, fontPx);

  // A new version is followed only once its page is drawn. The effect depends on this boolean, so
  // it runs when the value turns true, not on every render.
  const isFollowing = view?.renderingState === DRAWN && doc.version !== edit.version;
  useEffect(() => {
    if (isFollowing) followNewVersion().catch(console.error);
  }, [isFollowing]);

  // A layout effect runs after the child's ref is set and before the browser paints, so letters
  // typed early are in the box from the first picture on.
  useLayoutEffect(() => {
    replayTypeAhead((text) => editor.current?.insertText(drawableText(text)));
  }, []);

  // Has to stay below all the hooks, since React needs the same ones in every render.
  if (!last.current) return null;
  const { box } = last.current;
  const scale = fontPx / lines[0].size;
  const isFromLeft = align === 'left' && align === edit.oldAlign;
  // In points. A width that was set wins. Otherwise it is the old lines' width, and a paragraph
  // that was and is left-aligned gets at least the room: 300px at scale 1.5 are 200 points, and a
  // room of 240 makes it 240. With another alignment, the wider box would shift the text.
  const shownWidth = width ?? Math.max(box.width / scale, paragraph && isFromLeft ? edit.room : 0);
  const leading = edit.leading ?? averageLinePitch(lines);
  const wraps = paragraph || width !== undefined;
  /** The lines' wide blanks come from the alignment then. */
  const isJustified = wraps && edit.oldAlign === 'justify';
  // A single line without its own leading takes the height of its box, 0.98 + 0.28 = 1.26 times
  // the text size, so 18.9px at 15px.
  const lineHeight = wraps || edit.leading ? leading * scale : box.height;
  const text = runsText(edit.runs ?? initial);
  const [moveX, moveY] = moveOnScreen(last.current.view, dx, dy);
  const { cssFont } = own;
  /** The first baseline stays where it is on the page. */
  const rise = baselineInLine(cssFont, lineHeight) - ABOVE * fontPx;
  // About half a degree. Text turned further gets no handles for moving and widening.
  const isUpright = Math.abs(box.angle) < 0.01;

  // A first line set in by 12 points gives [12, 0]. A hanging one gives [0, 12]: the padding then
  // moves all lines in by 12, and a text indent of -12 pulls the first back out.
  const [first, others] = indents(lines);

  const onAlign = (chosen: BoxAlignment) => {
    const natural = measureWidth(text, cssFont) / scale;
    // A heading goes to the middle of its column, not of its own width.
    const column = edit.oldAlign === 'left' ? edit.room : 0;
    // A line without a width has no space to be aligned in, so it gets one here and wraps from
    // then on. With 80 points shown, 90 needed and a column of 240 it becomes 240; if it was not
    // left-aligned before, 91. The extra point keeps the text from breaking at once.
    patchLineEdit({ align: chosen, ...(!paragraph && !width && { width: Math.max(shownWidth, natural + 1, column) }) });
  };
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    // These keys must still reach the window; every other key is stopped here, so that shortcuts
    // further out do not react to typing.
    if (isWindowKey(event)) return;
    event.stopPropagation();
    // In a paragraph a plain Enter belongs to the text, and only Ctrl or Meta with it applies the
    // edit. In a single line Enter applies and Shift with Enter is left to the text. Keys not
    // handled here return before their default is prevented.
    if (event.key === 'Escape') cancel();
    else if (event.key === 'Enter' && !event.shiftKey && (!paragraph || event.ctrlKey || event.metaKey)) {
      apply();
      if (!event.ctrlKey && !event.metaKey) explainNextLetter();
    } else return;
    event.preventDefault();
  };

  // A wrapping box without a set width is 1% wider than the old lines, 303px instead of 300px, so
  // that small differences in measuring do not push a word to the next line. Justified text keeps
  // the exact width, because its edge is visible.
  const textBox = (
    <RichTextEditor
      ref={editor}
      initial={edit.runs ?? initial}
      scale={scale}
      label={paragraph ? 'Absatz bearbeiten' : 'Zeile bearbeiten'}
      lang={language}
      select={edit.select?.replace(/\s+/g, ' ').trim()}
      // Text that comes back after a failed edit is not selected: the next letter would replace it.
      selectAt={shown.runs ? [text.length, text.length] : edit.selectAt}
      onAlign={onAlign}
      look={{ dx, dy, width, leading: edit.leading, align }}
      onLook={patchLineEdit}
      onUndoBeyond={() => undoBeforeLine(shown)}
      onChange={(runs) => patchLineEdit({ runs })}
      onKeyDown={onKeyDown}
      styleClass="pv-text-box"
      style={{
        fontFamily: own.stack,
        fontSize: fontPx,
        letterSpacing: isJustified ? undefined : own.letterSpacing,
        wordSpacing: isJustified ? undefined : own.wordSpacing,
        fontWeight: style.font.bold ? 700 : 400,
        fontStyle: style.font.italic ? 'italic' : 'normal',
        // The page's bold font is bold by itself.
        fontSynthesis: style.font.bold || style.font.italic ? 'none' : undefined,
        lineHeight: `${lineHeight}px`,
        color: rgbToHex(style.color),
        textAlign: align,
        textAlignLast: align === 'justify' && wraps && endsAtEdge(lines) ? 'justify' : undefined,
        ...((align === 'left' || align === 'justify') && {
          paddingLeft: others * scale,
          textIndent: (first - others) * scale,
        }),
        ...(wraps
          ? { width: shownWidth * scale * (width || isJustified ? 1 : 1.01), whiteSpace: 'pre-wrap' }
          : { minWidth: box.width, whiteSpace: 'pre' }),
        // A line grows away from the side that it is aligned at.
        ...(!wraps && GROWTH[align] && { translate: `calc((${box.width}px - 100%) * ${GROWTH[align]})` }),
      }}
    />
  );
  return (
    <EditorFrame
      left={box.left + moveX}
      top={box.top + moveY}
      turn={isUpright ? 0 : box.angle}
      rise={rise}
      onPressOutside={() => isKnownToFail(edit) || apply()}
      onCancel={cancel}
      toolbar={
        <>
          <BarButton label="Übernehmen" tooltip="Übernehmen (Enter)" panel={false} ends onClick={apply}>
            <Check />
          </BarButton>
          <FormatToolbar editor={editor} color={rgbToHex(style.color)} align={align} onAlign={onAlign} />
          <LineSpacingButton
            value={Math.round((leading / style.size) * 100) / 100}
            onChange={(factor) => patchLineEdit({ leading: factor * style.size })}
          />
          {paragraph && lines.length > 1 && (
            <BarButton
              label="Nur diese Zeile bearbeiten"
              tooltip="Nur die angeklickte Zeile bearbeiten, nicht den ganzen Absatz"
              panel={false}
              onClick={() => void editSingleLine()}
            >
              <Minus />
              Nur Zeile
            </BarButton>
          )}
          <BarButton label="Text löschen" panel={false} onClick={() => void closeLineEdit('delete')}>
            <Trash2 />
          </BarButton>
          <BarButton label="Abbrechen" tooltip="Abbrechen (Esc)" panel={false} ends onClick={cancel}>
            <X />
          </BarButton>
        </>
      }
    >
      <Cover box={box} view={last.current.view} moveX={moveX} moveY={moveY} rise={rise} />
      {isUpright ? (
        <FrameHandles
          scale={scale}
          turn={0}
          width={shownWidth}
          min={Math.max(20, widestWordWidth(text, cssFont) / scale + 2)}
          onMove={(x, y) => {
            // Read from the store, not from the rendered edit: each movement is added to the sum
            // so far, and several may arrive before the next render.
            const { edit: now } = lineEditStore.getState();
            if (!now || !last.current) return;
            const [pageX, pageY] = moveOnPage(last.current.view, x, y);
            patchLineEdit({ dx: now.dx + pageX, dy: now.dy + pageY });
          }}
          onWidth={(points) => patchLineEdit({ width: points })}
        >
          {textBox}
        </FrameHandles>
      ) : (
        textBox
      )}
    </EditorFrame>
  );
}

interface CoverProps {
  box: LineBox;
  view: PageView;
  /** How far the text was moved on the screen. */
  moveX: number;
  moveY: number;
  /**
   * How much lower the first baseline sits in the editor's line than in the old lines' box. The
   * cover goes down by it to stay level with the old text.
   */
  rise: number;
}

/** Hides the old lines, which stay where they were while the text is moved. */
function Cover({ box, view, moveX, moveY, rise }: CoverProps) {
  // Read once, when the cover mounts. Later moves, zooming or redrawing do not change the colour.
  const [color] = useState(() => {
    const page = view.div;
    const { left, top, width, height, angle } = box;
    // The box is measured from the container, but the colour is looked up in pixels of the page
    // element, so the page's offset is taken off again.
    const offset = { x: 0, y: 0 };
    const viewer = page.closest<HTMLElement>('.pv-viewer');
    if (viewer) Object.assign(offset, offsetInContainer(viewer, page));
    // Only an upright rectangle can be sampled, so the turned corners are enclosed by one. A box
    // of 100 by 20 turned by 90 degrees reaches from -20 to 0 across and from 0 to 100 down.
    const corners = [
      [0, 0],
      [width, 0],
      [0, height],
      [width, height],
    ].map(([x, y]) => [x * Math.cos(angle) - y * Math.sin(angle), x * Math.sin(angle) + y * Math.cos(angle)]);
    const xs = corners.map(([x]) => x);
    const ys = corners.map(([, y]) => y);
    return paperColorAt(view, {
      left: left - offset.x + Math.min(...xs),
      top: top - offset.y + Math.min(...ys),
      width: Math.max(...xs) - Math.min(...xs),
      height: Math.max(...ys) - Math.min(...ys),
    });
  });
  const { angle } = box;
  // The cover lies in the frame that moves with the text, so it is shifted back by the same way,
  // expressed in the frame's turned axes. Upright, a move of 30px to the right gives left = -30;
  // at 90 degrees a move of 30px down does.
  return (
    <div
      className="pv-text-cover"
      style={{
        left: -(moveX * Math.cos(angle) + moveY * Math.sin(angle)),
        top: rise - (moveY * Math.cos(angle) - moveX * Math.sin(angle)),
        width: box.width,
        height: box.height,
        ['--cover' as string]: color,
      }}
    />
  );
}
