/** The edit tool's panel: what a click on a page does, how text looks, and everything that can be put onto pages. */

import {
  Droplets,
  FilePenLine,
  Hash,
  Image as ImageIcon,
  ImagePlus,
  type LucideIcon,
  PanelTop,
  PenLine,
  Stamp,
  Type,
} from 'lucide-react';
import { useEffect, useState } from 'react';
import { Checkbox } from '../ui/controls/checkbox.tsx';
import { Hint } from '../ui/controls/hint.tsx';
import { PanelSection } from '../ui/controls/panel-section.tsx';
import { ToolTiles } from '../ui/controls/tool-tiles.tsx';
import { latePart } from '../ui/late-view.tsx';
import { forPointer } from '../ui/taps.ts';
import { OnlyFields } from '../viewer/only-fields.tsx';
import { setPlacementMode } from '../viewer/placing/placement-mode.ts';
import type { OpenDocument } from '../workspace/documents/document-store.ts';
import { contributed } from '../workspace/tools/contributed.ts';
import { TEXT_EDIT_TOOLS } from './edit-tables.ts';
import { type EditToolValues, editToolStore } from './edit-tool-store.ts';
import { FontSection, FormatSection } from './font-section.tsx';
import { insertImage } from './images/insert-image.ts';
import { headerDraftStore, startHeader } from './marks/header-draft.ts';
import type { HeaderKind, PageMarkKind } from './marks/mark-tables.ts';
import { MediaSection } from './media/media-section.tsx';
import { textToolbarStore } from './text-editors/text-toolbar-store.ts';

/**
 * The three dialogs are reached through dynamic imports, so this panel has no static import of
 * their modules.
 */
const HeaderDialog = latePart(
  async () => (await import('./marks/dialogs/header-footer-dialog.tsx')).HeaderFooterDialog,
);
const PageMarkDialog = latePart(async () => (await import('./marks/dialogs/page-mark-dialog.tsx')).PageMarkDialog);
const LetterheadDialog = latePart(async () => (await import('./letterhead/letterhead-dialog.tsx')).LetterheadDialog);

/**
 * Typed as a record over the modes, so a new mode without an icon fails the type check.
 */
const MODE_ICONS: Record<EditToolValues['mode'], LucideIcon> = { text: PenLine, add: Type, image: ImageIcon };

/**
 * The letterhead is no page mark and has a dialog of its own, but shares the state that says which
 * dialog is open.
 */
type OpenDialog = PageMarkKind | 'letterhead';

/**
 * These entries don't use the panel's dialog state. They go through `startHeader`, and their
 * dialog shows for as long as the draft store holds a draft for the document.
 */
const HEADERS: { id: HeaderKind; label: string; icon: LucideIcon }[] = [
  { id: 'headerFooter', label: 'Kopf- und Fußzeile', icon: PanelTop },
  { id: 'pageNumbers', label: 'Seitenzahlen', icon: Hash },
];

const DESIGNS: { id: OpenDialog; label: string; icon: LucideIcon }[] = [
  { id: 'watermark', label: 'Wasserzeichen', icon: Droplets },
  { id: 'bates', label: 'Bates-Nummerierung', icon: Stamp },
  { id: 'letterhead', label: 'Briefpapier und Hintergrund', icon: FilePenLine },
];

function ModeChoice() {
  const { mode, set } = editToolStore();
  // The table of tools carries no icons, so they are joined by id here. The same id comes back
  // from the tiles and is stored as the mode, which is why table ids and modes must match.
  const tools = TEXT_EDIT_TOOLS.map((tool) => ({ ...tool, icon: MODE_ICONS[tool.id] }));
  return <ToolTiles label="Bearbeiten" tools={tools} value={mode} onChange={(id) => set({ mode: id })} />;
}

function InsertButton({ label, icon: Icon, onClick }: { label: string; icon: LucideIcon; onClick: () => void }) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="flex min-h-9 items-center gap-3 rounded-field px-2 text-left text-label font-medium transition hover:bg-hover"
    >
      <Icon aria-hidden className="size-[18px] shrink-0 text-muted" />
      {label}
    </button>
  );
}

/**
 * Dynamic XFA forms get only the notice about fields. The check sits in a component without hooks,
 * so the early return can't change the order of hooks, and for such a form the store subscriptions
 * and the cleanup in PageEditPanel are never set up.
 */
export function EditPanel({ doc }: { doc: OpenDocument }) {
  if (doc.proxy.isPureXfa) return <OnlyFields />;
  return <PageEditPanel doc={doc} />;
}

/**
 * The mode decides the upper half: the paragraph checkbox belongs to `text` alone, and the image
 * mode has no font settings. In the other modes a text held by the toolbar store gets the format
 * section; without one the font section takes its place. Inserting, media and links are offered in
 * every mode.
 */
function PageEditPanel({ doc }: { doc: OpenDocument }) {
  const { mode, paragraph, set } = editToolStore();
  const text = textToolbarStore((state) => state.text);
  // Drafts are kept by document id, so a draft of another document opens no dialog here.
  const header = headerDraftStore((drafts) => drafts[doc.id]);
  // Null means that no dialog is open. `letterhead` leads to its own dialog; any other value is
  // passed on to PageMarkDialog as the kind of mark.
  const [dialog, setDialog] = useState<OpenDialog | null>(null);
  // The links section is contributed from elsewhere and may be absent, so it is checked before it
  // is drawn. The capital letter matters: JSX would take a lowercase name for an HTML element.
  const LinksSection = contributed.editSections.links;
  const close = () => setDialog(null);
  // Does nothing on opening; the effect only returns a cleanup. That ends placing when the panel
  // closes or the document changes, and then still with the former id: going from document A to B
  // resets A's placement mode, not B's.
  useEffect(() => () => setPlacementMode(doc.id, null), [doc.id]);

  return (
    <div className="flex flex-col">
      <PanelSection>
        <ModeChoice />
        <Hint>{TEXT_EDIT_TOOLS.find(({ id }) => id === mode)?.hint}</Hint>
        {mode === 'text' && (
          <Checkbox
            checked={paragraph}
            onChange={(checked) => set({ paragraph: checked })}
            hint={`Der neue Text bricht in der Breite des alten Absatzes um. ${forPointer('Strg und Enter', 'Der Haken')} übernimmt.`}
          >
            Ganzen Absatz bearbeiten
          </Checkbox>
        )}
      </PanelSection>
      {mode !== 'image' && (text ? <FormatSection text={text} /> : <FontSection mode={mode} />)}
      <PanelSection title="Einfügen und gestalten">
        <div className="-mx-2 flex flex-col">
          <InsertButton label="Bild einfügen" icon={ImagePlus} onClick={() => void insertImage(doc.id)} />
          {HEADERS.map(({ id, label, icon }) => (
            <InsertButton key={id} label={label} icon={icon} onClick={() => startHeader(doc.id, id)} />
          ))}
          {DESIGNS.map(({ id, label, icon }) => (
            <InsertButton key={id} label={label} icon={icon} onClick={() => setDialog(id)} />
          ))}
        </div>
      </PanelSection>
      <MediaSection key={doc.id} documentId={doc.id} />
      {LinksSection && <LinksSection doc={doc} />}
      {header && <HeaderDialog doc={doc} draft={header} />}
      {dialog === 'letterhead' && <LetterheadDialog doc={doc} onClose={close} />}
      {dialog && dialog !== 'letterhead' && <PageMarkDialog doc={doc} kind={dialog} onClose={close} />}
    </div>
  );
}
