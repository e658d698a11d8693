/** The area below the list in which the selected element is changed. */

import { LocateFixed, Trash2, X } from 'lucide-react';
import { useState } from 'react';
import { finishPlacement } from '../../editing/placement/finish-placement.ts';
import { Button } from '../../ui/controls/button.tsx';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { Slider } from '../../ui/controls/slider.tsx';
import { uncoverPages } from '../../viewer/view-commands.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { retargetLink } from '../links/link-commands.ts';
import type { LinkTarget } from '../links/links.ts';
import {
  changeAnnotationStyle,
  changeElementContents,
  deleteElement,
  elementSelectionStore,
  moveOrResizeAnnotation,
  showElement,
} from './element-commands.ts';
import { type SeenBox, seenBox } from './element-geometry.ts';
import { type AnnotationElement, type ElementItem, type LinkElement, RESIZABLE_SUBTYPES } from './element-item.ts';
import { OwnTextProperties } from './own-text-properties.tsx';
import {
  CommittedInput,
  ElementColorPicker,
  ElementTextArea,
  LengthField,
  PositionRow,
  PropertyRow,
  PropertySection,
  UnitField,
  useDraft,
} from './property-controls.tsx';

/**
 * Every control here ends in one of three commands: `changeElementContents` for the text,
 * `restyle` for colour, opacity and author, `place` for position and size.
 */
function AnnotationProperties({ doc, element }: DocumentProps & { element: AnnotationElement }) {
  // Worked out from the stored rectangle at each render, so the fields show places as seen on the
  // turned and cropped page, not PDF coordinates.
  const box = seenBox(element.sheet, element.rect);
  // Document and element are bound in advance, so a control passes only the property it changes.
  // That matters for the label of the step, which is chosen by which property is there.
  const restyle = changeAnnotationStyle.bind(null, doc.id, element);
  // Serves position and size alike. Naming `width` or `height` is what turns the step from a move
  // into a resize.
  const place = (change: Partial<SeenBox>) => moveOrResizeAnnotation(doc.id, element, change);
  // The slider counts in whole percent while the element holds 0 to 1: 0.35 is shown as 35 and
  // committed as 35 / 100. Dragging only shows the draft; the document is changed on commit, so
  // one drag doesn't become many steps.
  const opacity = useDraft(Math.round(element.opacity * 100), (percent) => restyle({ opacity: percent / 100 }));
  // Width and height are offered just for the subtypes in `RESIZABLE_SUBTYPES`; a highlight or an
  // ink drawing can be moved here but not resized.
  return (
    <>
      <PropertySection title={element.kind === 'comment' ? 'Inhalt' : 'Kommentar dazu'}>
        <ElementTextArea
          label="Kommentar ändern"
          value={element.detail}
          onChange={(text) => changeElementContents(doc.id, element, text)}
        />
      </PropertySection>
      <PropertySection title="Aussehen">
        {/* A stamp is a finished picture. */}
        {element.kind !== 'stamp' && (
          <>
            <ElementColorPicker value={element.color} onChange={(color) => restyle({ color })} />
            <PropertyRow label="Deckkraft">
              <Slider
                label="Deckkraft"
                min={10}
                max={100}
                step={5}
                value={opacity.shown}
                text={`${opacity.shown} %`}
                styleClass="h-8 min-w-0 flex-1"
                onChange={opacity.show}
                onCommit={opacity.commit}
              />
              <span className="w-11 text-right text-caption tabular-nums">{opacity.shown} %</span>
            </PropertyRow>
          </>
        )}
        <PropertyRow label="Autor">
          <CommittedInput label="Autor" mayBeEmpty value={element.author} onCommit={(author) => restyle({ author })} />
        </PropertyRow>
      </PropertySection>
      <PropertySection title="Lage und Größe">
        <PositionRow {...box} onCommit={place} />
        {RESIZABLE_SUBTYPES.has(element.subtype) && (
          <PropertyRow label="Größe">
            <LengthField label="Breite" min={2} value={box.width} onCommit={(width) => place({ width })} />
            <LengthField label="Höhe" min={2} value={box.height} onCommit={(height) => place({ height })} />
          </PropertyRow>
        )}
      </PropertySection>
    </>
  );
}

/**
 * The values are the same strings that `LinkTarget` uses for its `kind`, and `LinkProperties`
 * compares its state with them.
 */
const TARGET_KINDS = [
  { value: 'uri', label: 'Webadresse' },
  { value: 'page', label: 'Seite' },
];

/**
 * Switching between address and page changes only which field is shown. The link keeps its old
 * target until a value is committed in that field.
 */
function LinkProperties({ doc, element: { link } }: DocumentProps & { element: LinkElement }) {
  const { target } = link;
  const pages = doc.proxy.numPages;
  // Starts from the present target, and every target that isn't a page starts as an address. As
  // state it isn't set again when the link changes, only when the component is mounted anew.
  const [kind, setKind] = useState(target.kind === 'page' ? 'page' : 'uri');
  const change = (next: LinkTarget) => retargetLink(doc.id, 'Linkziel ändern', link, next);
  // People count pages from 1, the target counts from 0. The upper limit is applied here; the
  // lower one is the `min` given to the field.
  const leadToPage = async (number: number) => {
    // In a document of 10 pages, 12 becomes min(12, 10) - 1 = 9, the last page, and 3.6 becomes 4
    // - 1 = 3.
    const page = Math.min(Math.round(number), pages) - 1;
    // Gives false without touching the link when it already leads to that page, as when 12 is
    // typed and the limit brings it back to the last page it had. Otherwise the result of the
    // change is passed on.
    return !(target.kind === 'page' && target.page === page) && change({ kind: 'page', page });
  };
  // For a target of the other kind the address field starts empty and the page field proposes page
  // 1, marked by `isProposed` as not yet being the link's target.
  return (
    <PropertySection title="Ziel">
      <SegmentedControl label="Art des Ziels" options={TARGET_KINDS} value={kind} onChange={setKind} />
      {kind === 'uri' ? (
        <CommittedInput
          label="Webadresse"
          placeholder="https://"
          value={target.kind === 'uri' ? target.uri : ''}
          onCommit={(uri) => change({ kind: 'uri', uri })}
        />
      ) : (
        <PropertyRow label="Seite">
          <UnitField
            label="Zielseite"
            unit={`von ${pages}`}
            step={1}
            min={1}
            value={target.kind === 'page' ? target.page + 1 : 1}
            isProposed={target.kind !== 'page'}
            onCommit={leadToPage}
          />
        </PropertyRow>
      )}
    </PropertySection>
  );
}

/**
 * The two early returns narrow the type: what is left after text and link can only be an
 * `AnnotationElement`. A new kind with its own type would have to be handled before the last line.
 */
function KindProperties({ doc, element }: DocumentProps & { element: ElementItem }) {
  if (element.kind === 'text') return <OwnTextProperties doc={doc} element={element} />;
  if (element.kind === 'link') return <LinkProperties doc={doc} element={element} />;
  return <AnnotationProperties doc={doc} element={element} />;
}

export function ElementProperties({ doc, element }: DocumentProps & { element: ElementItem }) {
  const { label, page, author } = element;
  // Two things can keep an element selected: the stored key and a text open on the page, which the
  // panel puts first. Both have to be let go.
  const close = () => {
    elementSelectionStore.getState().select(doc.id, null);
    // A text that is open on the page would stay selected.
    void finishPlacement();
  };
  // Does more than a click on a row, which only calls `showElement`: here `uncoverPages` follows
  // once the page has been gone to.
  const show = () => {
    showElement(doc.id, element);
    uncoverPages(doc.id);
  };
  // The frame is the same for all kinds, with only `KindProperties` differing. An empty author
  // leaves out its separator too, and deleting is barred while the document is busy.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be a column that scrolls
    <div
      role="group"
      aria-label={`Eigenschaften: ${label}`}
      data-draft-props
      className="relative flex max-h-[52dvh] shrink-0 flex-col gap-4 overflow-y-auto overscroll-contain border-t border-line px-3 pb-4"
    >
      <header className="sticky top-0 z-1 -mb-2 flex items-center bg-surface py-2">
        <div className="min-w-0 flex-1">
          <h3 className="truncate text-label font-bold">{label}</h3>
          <p className="truncate text-caption text-muted">
            Seite {page}
            {author && ` · ${author}`}
          </p>
        </div>
        <IconButton size="sm" label="Auf der Seite zeigen" onClick={show}>
          <LocateFixed aria-hidden />
        </IconButton>
        <IconButton size="sm" label="Auswahl aufheben" onClick={close}>
          <X aria-hidden />
        </IconButton>
      </header>
      <KindProperties doc={doc} element={element} />
      <Button
        size="sm"
        icon={<Trash2 aria-hidden />}
        styleClass="self-start enabled:text-danger"
        disabled={!!doc.busy}
        onClick={() => deleteElement(doc.id, element)}
      >
        {label} löschen
      </Button>
    </div>
  );
}
