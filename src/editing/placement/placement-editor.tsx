/** The text box of the open text entry: new text, or an own text that is being changed, exactly where it will stand. */

import { Check, PanelLeft, X } from 'lucide-react';
import { type KeyboardEvent, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { reachOf } from '../../forms/slots/slot.ts';
import { describeSlot, formatMm } from '../../forms/slots/slot-texts.ts';
import { loadTypingSlots } from '../../forms/slots/typing-slots.ts';
import { forPointer } from '../../ui/taps.ts';
import { useDocumentLanguage } from '../../viewer/document-language.ts';
import { usePageMovements } from '../../viewer/overlays/drawn-pages.ts';
import { offsetInContainer } from '../../viewer/overlays/overlay-root.ts';
import { replayTypeAhead } from '../../viewer/page-view/text-boxes/type-ahead.ts';
import { getPageView, getViewer } from '../../viewer/registry.ts';
import { undoBefore } from '../../viewer/undo-commands.ts';
import { getDocument, type OpenDocument, showPanel, togglePanel } from '../../workspace/documents/document-store.ts';
import { editToolStore } from '../edit-tool-store.ts';
import { paperColorAt } from '../line-editor/page-color.ts';
import { lettersForBoxes } from '../own-text/letters-for-boxes.ts';
import { loadOwnTexts } from '../own-text/own-text-hits.ts';
import { widestLine } from '../own-text/text-room.ts';
import { drawableText } from '../rich-text/drawable-text.ts';
import type { BoxAlignment } from '../rich-text/editor-keys.ts';
import type { RichTextHandle } from '../rich-text/editor-operations.ts';
import { EDITOR_FONT_STACKS } from '../rich-text/editor-tables.ts';
import { mergeRuns, runsText } from '../rich-text/rich-runs.ts';
import { RichTextEditor } from '../rich-text/rich-text-editor.tsx';
import { EditorFrame } from '../text-editors/editor-frame.tsx';
import { BarButton, FormatToolbar } from '../text-editors/format-toolbar.tsx';
import { arrowStep, FrameHandles } from '../text-editors/frame-handles.tsx';
import { isKnownToFail, offerGivenUpText } from '../text-editors/kept-texts.ts';
import { LineSpacingButton } from '../text-editors/line-spacing-button.tsx';
import { isWindowKey } from '../text-editors/window-keys.ts';
import type { TextDraft } from './draft-layout.ts';
import { baselineInLine, draftFont, fittedTextSize, measureDraftWidth, widestWordWidth } from './draft-measure.ts';
import { finishPlacement, isPlacementChanged, nextPlace } from './finish-placement.ts';
import { pasteRows } from './paste-rows.ts';
import { moveOnPage, moveOnScreen, type PlacementGeometry, placementGeometry } from './placement-geometry.ts';
import { PlacementGuide } from './placement-guide.tsx';
import { settlePlacement } from './sought-place.ts';
import {
  isTall,
  placementAsRead,
  placementOfOwnText,
  type TextPlacement,
  textPlacementStore,
} from './text-placement.ts';

/** `fromLeft` in points, as the page is shown. */
function placeLabel(placement: TextPlacement, draft: TextDraft, size: number, fromLeft: number): string {
  const { replace, slot, cell } = placement;
  // The first match wins: a text being changed, then a slot, then a bare cell, and last the
  // distance from the left edge of the page.
  const place = replace
    ? 'Text ändern'
    : slot
      ? describeSlot(slot)
      : cell
        ? 'In der Zelle'
        : `${formatMm(fromLeft)} von links`;
  // A cell without a slot counts as a table cell too, and so gets the hint for Tab and Enter.
  // Slots of other kinds get the hint for Tab alone.
  const isTableCell = cell && (!slot || slot.kind === 'cell');
  const keys = !cell
    ? 'Enter übernehmen'
    : isTableCell
      ? 'Tab: nächste Zelle · Enter: darunter'
      : 'Tab: nächste Stelle';
  const way = forPointer(keys, 'Daneben tippen übernimmt');
  // The size shown is the fitted one. With a draft of 12 pt that was fitted to 9, the label says 9
  // pt and adds that the text was made smaller.
  return `${place} · ${size} pt${size < draft.size ? ' (verkleinert, damit es passt)' : ''} · ${way}`;
}

/** Where a press would open this very place. */
function roomOf({ slot }: TextPlacement, { cell }: PlacementGeometry, scale: number) {
  if (!cell) return undefined;
  // The reach is in points while the cell is in pixels already, so only the reach is scaled. A
  // reach of 3 at scale 2 widens the cell by 6 pixels on each side: left 100 and width 50 become
  // 94 and 62.
  const reach = slot ? reachOf(slot) * scale : 0;
  const { left, top, width, height } = cell;
  return { left: left - reach, top: top - reach, width: width + 2 * reach, height: height + 2 * reach };
}

/** What holds for all of the text. */
const baseOf = ({ text: _text, runs: _runs, ...base }: TextDraft): Partial<TextDraft> => ({
  ...base,
  width: base.width,
  align: base.align,
});

function cancel(): void {
  // Entry and draft are taken before the store is emptied, because the offer below needs both to
  // open the same entry again. Passing the draft along keeps set from starting with a fresh one.
  const { open, draft, set } = textPlacementStore.getState();
  if (open && isPlacementChanged()) offerGivenUpText(open.documentId, () => set(open, draft));
  set(null);
}

/** Taking a step back doesn't take the text from the page that was saved meanwhile. */
const placeOf = ({ replace: _, letters: _letters, ...place }: TextPlacement) => ({ ...place, slot: place.slot });

/**
 * Reads the store at the moment of the call and leaves `fromOutside` false. So `outside` doesn't
 * rise, and the text box, which has it as its key, isn't built anew while someone types.
 */
const patch = (changes: Partial<TextDraft>) => textPlacementStore.getState().patch(changes);

/** New text becomes an element of the page first, and goes on being edited as that. */
async function showNewElement({ documentId, page }: TextPlacement): Promise<void> {
  // Remembered before writing: if the version is still the same afterwards, nothing was written,
  // and there is no element to go on with.
  const before = getDocument(documentId)?.version;
  await finishPlacement();
  const record = getDocument(documentId);
  if (!record || record.version === before) return;
  // The last own text of the page is taken for the one just written, so this has to follow the
  // writing directly.
  const written = (await loadOwnTexts(record, page)).at(-1);
  // This raises the serial, so the editor is mounted afresh, now with `replace` set and therefore
  // no longer as new text.
  if (written) textPlacementStore.getState().set(placementOfOwnText(documentId, written.text));
  showPanel(documentId, 'elements');
}

export function PlacementEditor({ doc }: { doc: OpenDocument }) {
  // The serial is the key below: opening an entry throws away all state and refs of the one
  // before, while moving or patching keeps them. That is why the values taken once in
  // OpenPlacement hold for one entry.
  const { open, serial } = textPlacementStore();
  if (open?.documentId !== doc.id) return null;
  return <OpenPlacement key={serial} doc={doc} placement={open} />;
}

/** Whether a tall place has no other behind it on the page, so that what is typed after Enter would belong nowhere. */
function useIsLast(placement: TextPlacement): boolean {
  const [isLast, setIsLast] = useState(false);
  useEffect(() => {
    const record = getDocument(placement.documentId);
    if (!record || !isTall(placement)) return;
    // An answer that arrives after the placement has changed or the editor has gone is dropped. If
    // loading fails, the last answer stays.
    let isCurrent = true;
    loadTypingSlots(record, placement.page).then(
      (slots) => isCurrent && setIsLast(nextPlace(slots, placement, 'down') === null),
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [placement]);
  // Asked again here, because for a place that isn't tall the effect returns early and leaves an
  // older answer in the state.
  return isLast && isTall(placement);
}

function OpenPlacement({ doc, placement }: { doc: OpenDocument; placement: TextPlacement }) {
  const draft = textPlacementStore((state) => state.draft);
  const outside = textPlacementStore((state) => state.outside);
  const language = useDocumentLanguage(doc.proxy);
  const editor = useRef<RichTextHandle>(null);
  // Compares the draft with the text the entry would start with by itself: the own text, the
  // letters in the boxes, or nothing. A difference on mounting means that an earlier draft was
  // handed in, as cancel does for its offer. Typing later doesn't change the answer.
  const [isReopened] = useState(draft.text !== ((placement.replace ?? placement.letters?.draft)?.text ?? ''));
  // Kept to notice later whether the own text has been exchanged since the box opened, which
  // decides whether an undo may still take back the whole entry.
  const [shownFirst] = useState(placement.replace);
  /** Also once it was saved while it is being typed. */
  const [isNew] = useState(!placement.replace);
  const isLast = useIsLast(placement);
  usePageMovements(doc.id);
  // Settling replaces the entry without raising the serial, so this box stays mounted and what was
  // typed during the search is kept. The new place has no `pressed`, which ends the effect's work.
  useEffect(() => {
    if (placement.pressed) void settlePlacement();
  }, [placement.pressed]);
  /** While an edit swaps the pages, the text stays where it was. */
  const lastGeometry = useRef<PlacementGeometry | null>(null);
  const geometry = placementGeometry(doc.id, placement) ?? lastGeometry.current;
  lastGeometry.current = geometry;
  const lastPage = useRef<readonly number[]>([]);
  // Nothing is drawn until the page has been there once. The hooks all stand above this return,
  // since their number must not change between renders.
  if (!geometry) return null;

  const { replace, letters } = placement;
  // Turned so that the text runs from left to right. Widths and margins below are reckoned with
  // these values, but `placement.x` and `placement.y` stay in the page's own directions.
  const { x, cell } = placementAsRead(placement);
  // Pixels per point: a size of 12 points that measures 18 pixels gives 1.5. The name `size` below
  // is the fitted size, which may be smaller than the one in the draft.
  const scale = geometry.sizePx / placement.size;
  const size = fittedTextSize(draft, placement);
  const sizePx = size * scale;
  const lineHeight = draft.leading * sizePx;
  const cssFont = draftFont(draft, sizePx);
  const rise = baselineInLine(cssFont, lineHeight);
  const viewer = getViewer(doc.id);
  const view = getPageView(viewer, placement.page);
  const fromLeft = viewer && view ? (geometry.left - offsetInContainer(viewer.container, view.div).x) / scale : 0;
  // Kept for renders in which the page view is missing, so that the widest line can still be
  // worked out from the last known page.
  if (view) lastPage.current = view.viewport.viewBox;
  const widest = widestLine(lastPage.current, [placement.x, placement.y], placement.angle, size);
  // Measured in pixels and turned into points, with 4 points to spare, but no wider than the page
  // allows from here.
  const textWidth = Math.min(widest, measureDraftWidth(draft, sizePx) / scale + 4);

  // Takes pixels on the screen, so callers that think in points multiply by the scale first.
  const move = (dx: number, dy: number) => {
    if (!view) return;
    const [pageX, pageY] = moveOnPage(view, dx, dy);
    // The entry is read from the store, not from this render, so that several movements in a row
    // add up.
    const { open } = textPlacementStore.getState();
    if (!open) return;
    // A text moved by hand belongs to no cell or slot any more. Without `pressed`, a search that
    // is still running leaves it where it was put.
    const place = { x: open.x + pageX, y: open.y + pageY, cell: null, slot: undefined, pressed: undefined };
    textPlacementStore.getState().move({ ...open, ...place });
  };
  const align = (chosen: BoxAlignment) => {
    // The box gets the same margin on the right as the text has on the left. In a cell from 100 to
    // 200 with the text at 103 that is 97 - 3 = 94 points.
    const inCell = cell && cell.x2 - x - (x - cell.x1);
    // Centred or right-aligned text needs a fixed width to be aligned in; left-aligned text can go
    // on growing. A width that was set before is kept in either case, and without a cell it is at
    // least 40 points.
    const width = draft.width ?? (chosen === 'left' ? undefined : (inCell ?? Math.max(40, textWidth)));
    patch({ align: chosen === 'left' ? undefined : chosen, width });
  };
  /** The next new text starts with the look that was chosen for this one. */
  const restyle = (changes: Partial<TextDraft>) => {
    patch(changes);
    // The draft of this render doesn't know the patch yet, so the changes are laid over it once
    // more.
    const { family, bold, italic, color } = { ...draft, ...changes };
    // The tool keeps 'auto' where a draft says 'sans', the reverse of what draftFor does. Changing
    // an existing text leaves the tool alone.
    if (isNew) editToolStore.getState().set({ family: family === 'sans' ? 'auto' : family, bold, italic, color });
  };
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    // Keys meant for the window pass on untouched. All others stop here, so that handlers further
    // out don't react to typing.
    if (isWindowKey(event)) return;
    event.stopPropagation();
    // Alt with an arrow moves the text by steps in points. In the chain below Enter breaks the
    // line in the last tall place, as there is no next one; Shift+Enter matches no branch and is
    // left to the text box.
    const step = event.altKey && arrowStep(event);
    if (event.key === 'Escape') cancel();
    else if (event.key === 'Tab') void finishPlacement(event.shiftKey ? 'left' : 'right');
    else if (event.key === 'Enter' && !event.shiftKey && isLast) editor.current?.insertText('\n');
    else if (event.key === 'Enter' && !event.shiftKey) void finishPlacement(cell ? 'down' : undefined);
    else if (step) move(step[0] * scale, step[1] * scale);
    else return;
    // Reached only by keys that were handled above; for the rest the browser's own behaviour has
    // to stay.
    event.preventDefault();
  };

  // The least width of the box in pixels. A cell 30 points wide at scale 1.5 gives 45 - 4 = 41.
  // Very narrow cells are raised to a minimum further down, and the widest line limits both.
  const room = cell ? (cell.x2 - cell.x1) * scale - 4 : isNew ? 120 : 24;
  return (
    <>
      {!placement.pressed && (
        <PlacementGuide geometry={geometry} label={placeLabel(placement, draft, size, fromLeft)} withCaret={false} />
      )}
      <EditorFrame
        left={geometry.left}
        top={geometry.baseline}
        turn={geometry.turn}
        rise={rise}
        toolbarBeside={placement.cell !== null}
        room={roomOf(placement, geometry, scale)}
        onPressOutside={() => isKnownToFail(draft) || void finishPlacement()}
        onCancel={cancel}
        toolbar={
          <>
            <BarButton
              label="Übernehmen"
              tooltip="Übernehmen (Enter)"
              panel={false}
              ends
              onClick={() => void finishPlacement()}
            >
              <Check />
            </BarButton>
            <FormatToolbar
              editor={editor}
              color={draft.color}
              align={draft.align ?? 'left'}
              onAlign={align}
              onBold={() => restyle({ bold: !draft.bold })}
              onItalic={() => restyle({ italic: !draft.italic })}
              onSize={(step) => patch({ size: Math.max(4, size + step) })}
              onColor={(color) => restyle({ color })}
              onFamily={(family) => restyle({ family })}
            />
            <LineSpacingButton value={draft.leading} onChange={(leading) => patch({ leading })} />
            {(replace || draft.text.trim()) && (
              <BarButton
                label="Alle Eigenschaften"
                tooltip="Alle Eigenschaften in der Seitenleiste"
                panel={false}
                onClick={() => (replace ? togglePanel(doc.id, 'elements') : void showNewElement(placement))}
              >
                <PanelLeft />
              </BarButton>
            )}
            <BarButton label="Abbrechen" tooltip="Abbrechen (Esc)" panel={false} ends onClick={cancel}>
              <X />
            </BarButton>
          </>
        }
      >
        <FrameHandles
          scale={scale}
          turn={geometry.turn}
          width={draft.width ?? Math.max(cell ? cell.x2 - x - 4 : 120 / scale, textWidth)}
          min={Math.max(20, widestWordWidth(draft.text, cssFont) / scale + 2)}
          isInPlace={cell !== null}
          onMove={move}
          onWidth={(width) => patch({ width })}
        >
          <RichTextEditor
            key={outside}
            ref={editor}
            initial={draft.runs ?? (draft.text ? [{ text: draft.text }] : [])}
            scale={scale}
            label={isNew ? 'Neuer Text' : 'Text ändern'}
            lang={language}
            selectAt={outside > 0 || isReopened ? [draft.text.length, draft.text.length] : placement.selectAt}
            autoFocus={!document.activeElement?.closest('[data-draft-props]')}
            onAlign={align}
            look={placement.pressed ? undefined : { place: placeOf(placement), base: baseOf(draft) }}
            onLook={(look) => {
              // The place of an undo step carries `slot` even when it is undefined, so going back
              // can also clear a slot. `replace` and `letters` aren't in it and come from the
              // present entry.
              textPlacementStore.getState().move({ ...placement, ...look.place });
              patch(look.base);
            }}
            onUndoBeyond={() => {
              // With nothing changed in the entry, undo goes on to the document's last step, and
              // the entry is closed for it.
              if (!isPlacementChanged()) void undoBefore(doc.id, () => textPlacementStore.getState().set(null));
              // What came back as a whole is also taken back as a whole.
              else if (isReopened && placement.replace === shownFirst) cancel();
            }}
            onKeyDown={onKeyDown}
            takesPaste={(text) => pasteRows(text, (rest) => editor.current?.insertText(rest))}
            onChange={(runs) => {
              // A run with more keys than its text has a style of its own. Without any such run
              // `runs` is cleared, and the plain text alone describes the draft.
              const isStyled = runs.some((run) => Object.keys(run).length > 1);
              patch({ text: runsText(runs), runs: isStyled ? mergeRuns(runs) : undefined });
            }}
            styleClass="pv-text-box"
            style={{
              fontFamily: EDITOR_FONT_STACKS[draft.family],
              fontSize: sizePx,
              fontWeight: draft.bold ? 700 : 400,
              fontStyle: draft.italic ? 'italic' : 'normal',
              lineHeight: `${lineHeight}px`,
              color: draft.color,
              textAlign: draft.align ?? 'left',
              ...(draft.width
                ? { width: draft.width * scale, whiteSpace: 'pre-wrap' }
                : {
                    width: 'max-content',
                    minWidth: Math.min(Math.max(isNew ? 40 : 24, room), widest * scale),
                    maxWidth: Number.isFinite(widest) ? widest * scale : undefined,
                    whiteSpace: 'pre-wrap',
                  }),
            }}
          />
        </FrameHandles>
        {/* Last, because it measures the box when the old text stands in it. */}
        {(replace || letters) && (
          <OldTextCover
            key={replace?.text ?? letters?.draft.text}
            doc={doc}
            placement={placement}
            turn={geometry.turn}
            rise={rise}
          />
        )}
      </EditorFrame>
      <TypeAheadTaker editor={editor} />
    </>
  );
}

/** What was typed before the box was there goes into it. */
function TypeAheadTaker({ editor }: { editor: RefObject<RichTextHandle | null> }) {
  // A layout effect, and mounted after the frame, so that the editor's ref is set by the time it
  // runs. Text that pasteRows doesn't take is inserted as far as it can be drawn.
  useLayoutEffect(() => {
    const insert = (text: string) => editor.current?.insertText(text);
    replayTypeAhead((text) => pasteRows(text, insert) || insert(drawableText(text)));
  }, [editor]);
  return null;
}

/** Points that letters in their boxes take up, from where the text begins. */
function lettersWidth(placement: TextPlacement): number {
  const { slot, letters, size } = placement;
  const places = slot?.letterPlaces;
  if (!places || !letters) return 0;
  const count = Math.min(places.length, lettersForBoxes(letters.draft.text, places.length).length);
  // Half a text size is added beyond the last letter's place. With places 100, 115 and 130, size
  // 10, two letters and a start at 97, that is 115 + 5 - 97 = 23.
  return count > 0 ? places[count - 1] + size / 2 - placementAsRead(placement).x : 0;
}

/** Hides the text on the page that is being changed, as large as the box was when it opened. */
interface OldTextCoverProps {
  doc: OpenDocument;
  placement: TextPlacement;
  /**
   * Radians, with the clock, as in the geometry.
   */
  turn: number;
  /**
   * Pixels from the top of the first line to its baseline, for the draft as it is now.
   */
  rise: number;
}

function OldTextCover({ doc, placement, turn, rise }: OldTextCoverProps) {
  const ref = useRef<HTMLDivElement>(null);
  // Empty until the box has been measured. The scale and rise of that moment are kept with the
  // size, so that later zooming and restyling can be allowed for.
  const [old, setOld] = useState<{ width: number; height: number; rise: number; color: string; scale: number }>();
  const view = getPageView(getViewer(doc.id), placement.page);
  const scale = view?.viewport.scale ?? 1;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the box shows the old text only when it opens
  useLayoutEffect(() => {
    // The text box is looked for below the common parent, which is why the cover has to be mounted
    // after it.
    const box = ref.current?.parentElement?.querySelector<HTMLElement>('.pv-text-box');
    if (!box || !view) return;
    // These rectangles are as seen on the screen, with any turn included, and serve to pick the
    // paper's colour.
    const onScreen = box.getBoundingClientRect();
    const page = view.div.getBoundingClientRect();
    const area = {
      left: onScreen.left - page.left,
      top: onScreen.top - page.top,
      width: onScreen.width,
      height: onScreen.height,
    };
    // Unlike the rectangle above, these sizes leave out the turn, which suits a cover that lies in
    // the turned frame itself. Letters in a row of boxes may reach further than the text box, so
    // the larger width counts.
    const { offsetWidth, offsetHeight: height } = box;
    const width = Math.max(offsetWidth, lettersWidth(placement) * scale);
    setOld({ width, height, rise, color: paperColorAt(view, area), scale });
  }, []);

  const { replace } = placement;
  // How far the old text lies from where the entry stands now. Once the entry has been moved, the
  // cover has to stay behind over the old text.
  const [dx, dy] = view && replace ? moveOnScreen(view, replace.x - placement.x, replace.y - placement.y) : [0, 0];
  // Measured at scale 1.5 and shown at 3, the cover doubles.
  const zoom = old ? scale / old.scale : 1;
  // The movement is turned back into the frame's own directions: at a quarter turn, 10 pixels down
  // the screen become 10 to the right in the frame. The difference of the rises keeps the baseline
  // in place: if the rise grows from 14 to 20 without zooming, the cover moves down by 6.
  return (
    <div
      ref={ref}
      className="pv-text-cover"
      style={
        old && {
          left: dx * Math.cos(turn) + dy * Math.sin(turn),
          top: dy * Math.cos(turn) - dx * Math.sin(turn) + rise - old.rise * zoom,
          width: old.width * zoom,
          height: old.height * zoom,
          ['--cover' as string]: old.color,
        }
      }
    />
  );
}
