/** The bar above a document's main view. Every control acts through another module and shows only the field it needs. */

import {
  BookOpen,
  ChevronDown,
  ChevronUp,
  Download,
  LayoutGrid,
  Maximize,
  Printer,
  Redo2,
  RotateCw,
  Save,
  SaveAll,
  Share2,
  TextInitial,
  Undo2,
  ZoomIn,
  ZoomOut,
} from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import {
  Menu,
  MenuCheckboxItem,
  MenuContent,
  MenuItem,
  MenuLabel,
  MenuRadioItems,
  MenuSeparator,
  MenuTrigger,
} from '../../ui/controls/menu.tsx';
import { ProgressBar } from '../../ui/controls/progress-bar.tsx';
import { PERCENT_FORMAT } from '../../ui/formats.ts';
import { latePart } from '../../ui/late-view.tsx';
import { scrollSideways } from '../../ui/scroll-sideways.ts';
import {
  documentStore,
  type OpenDocument,
  toggleTool,
  toggleToolList,
} from '../../workspace/documents/document-store.ts';
import { runDocumentTask } from '../../workspace/documents/document-task.ts';
import { redoEdit, undoEdit } from '../../workspace/documents/undo.ts';
import { downloadBytes } from '../../workspace/files/files.ts';
import { bytesForSaving } from '../../workspace/files/saving/bytes-for-saving.ts';
import { printDocument } from '../../workspace/files/saving/print-pdf.ts';
import { saveDocument } from '../../workspace/files/saving/save-document.ts';
import { contributed } from '../../workspace/tools/contributed.ts';
import type { ScrollModeName, SpreadModeName } from '../engine-codes.ts';
import { rotateView, setScrollMode, setSpreadMode, setZoom, turnPage, zoomStep } from '../view-commands.ts';
import { viewStateOf } from '../view-store.ts';
import { enterFullscreen } from './fullscreen.ts';
import { PageNumberInput } from './page-number-input.tsx';
import { ZOOM_MENU_ENTRIES } from './zoom-menu.ts';

/** Controls with this class give way to the page field and the menus on narrow screens. */
const WIDE_ONLY = 'max-md:hidden';

/** These also give way beside open panels, where a click elsewhere does the same. */
const ROOMY_ONLY = 'max-md:hidden @max-2xl:hidden';

/** Steps of the zoom: where there is hardly room for more than the page, its menu is enough. */
const ZOOM_STEP = 'max-md:hidden @max-lg:hidden';

const SCROLL_OPTIONS: { value: ScrollModeName; label: string }[] = [
  { value: 'vertical', label: 'Fortlaufend' },
  { value: 'page', label: 'Einzelseite' },
  { value: 'horizontal', label: 'Waagerecht' },
  { value: 'wrapped', label: 'Raster' },
];

const SPREAD_OPTIONS: { value: SpreadModeName; label: string }[] = [
  { value: 'none', label: 'Keine' },
  { value: 'odd', label: 'Mit Deckblatt' },
  { value: 'even', label: 'Ohne Deckblatt' },
];

export function ToolbarDivider() {
  return <span aria-hidden className="mx-1 h-5 w-px shrink-0 bg-line max-md:hidden @max-4xl:hidden" />;
}

/** The arrows that turn a view's pages. */
export function PageTurnButtons({ viewId, styleClass }: { viewId: string; styleClass?: string }) {
  const first = viewStateOf(viewId, (view) => view.page <= 1);
  const last = viewStateOf(viewId, (view) => view.page >= view.pages);
  return (
    <>
      <IconButton
        label="Vorherige Seite"
        shortcut="Bild_auf"
        disabled={first}
        styleClass={styleClass}
        onClick={() => turnPage(viewId, -1)}
      >
        <ChevronUp aria-hidden />
      </IconButton>
      <IconButton
        label="Nächste Seite"
        shortcut="Bild_ab"
        disabled={last}
        styleClass={styleClass}
        onClick={() => turnPage(viewId, 1)}
      >
        <ChevronDown aria-hidden />
      </IconButton>
    </>
  );
}

/** Closes when another document comes, and is made anew only if it was open then. */
function DocumentMenu({ documentId, children }: { documentId: string; children: ReactNode }) {
  const [openFor, setOpenFor] = useState<string | null>(null);
  const [closed, setClosed] = useState(0);
  if (openFor && openFor !== documentId) {
    setOpenFor(null);
    setClosed(closed + 1);
  }
  return (
    <Menu key={closed} onOpenChange={(open) => setOpenFor(open ? documentId : null)}>
      {children}
    </Menu>
  );
}

function ZoomMenu({ documentId }: { documentId: string }) {
  const scale = viewStateOf(documentId, (view) => view.scale);
  const scaleValue = viewStateOf(documentId, (view) => view.scaleValue);
  return (
    <DocumentMenu documentId={documentId}>
      <MenuTrigger>
        <button
          type="button"
          aria-label={`Zoom ${PERCENT_FORMAT.format(scale)}`}
          className={`h-8 w-16 shrink-0 rounded-field text-center text-label font-medium tabular-nums transition hover:bg-hover ${WIDE_ONLY}`}
        >
          {PERCENT_FORMAT.format(scale)}
        </button>
      </MenuTrigger>
      <MenuContent align="center">
        <MenuRadioItems
          value={scaleValue}
          onChange={(value) => setZoom(documentId, value)}
          options={ZOOM_MENU_ENTRIES}
        />
      </MenuContent>
    </DocumentMenu>
  );
}

function LayoutMenu({ documentId, split }: { documentId: string; split: boolean }) {
  const scroll = viewStateOf(documentId, (view) => view.scroll);
  const spread = viewStateOf(documentId, (view) => view.spread);
  return (
    <DocumentMenu documentId={documentId}>
      <MenuTrigger>
        <IconButton label="Seitenanzeige" styleClass={WIDE_ONLY}>
          <BookOpen aria-hidden />
        </IconButton>
      </MenuTrigger>
      <MenuContent>
        <MenuLabel>Blättern</MenuLabel>
        <MenuRadioItems value={scroll} onChange={(mode) => setScrollMode(documentId, mode)} options={SCROLL_OPTIONS} />
        <MenuLabel>Doppelseiten</MenuLabel>
        <MenuRadioItems value={spread} onChange={(mode) => setSpreadMode(documentId, mode)} options={SPREAD_OPTIONS} />
        <MenuSeparator />
        <MenuCheckboxItem
          checked={split}
          onChange={(checked) => documentStore.getState().patch(documentId, { split: checked ? documentId : null })}
        >
          Geteiltes Fenster
        </MenuCheckboxItem>
      </MenuContent>
    </DocumentMenu>
  );
}

function download(documentId: string) {
  return runDocumentTask(documentId, 'Herunterladen', async (record) => {
    const bytes = await bytesForSaving(record);
    if (bytes) downloadBytes(record.name, bytes);
  });
}

function SaveMenu({ documentId }: { documentId: string }) {
  /** The id of the document whose dialog is open. */
  const [sharing, setSharing] = useState<string | null>(null);
  if (sharing && sharing !== documentId) setSharing(null);
  const ShareDialog = contributed.toolbarParts.share;
  return (
    <>
      <DocumentMenu documentId={documentId}>
        <MenuTrigger>
          <Button size="sm" icon={<Save aria-hidden />} styleClass="ml-1">
            <span className="max-md:sr-only @max-2xl:sr-only">Speichern</span>
            <ChevronDown aria-hidden className="-mr-1" />
          </Button>
        </MenuTrigger>
        <MenuContent align="end">
          <MenuItem icon={<Save />} shortcut="Strg+S" onSelect={() => void saveDocument(documentId)}>
            Speichern
          </MenuItem>
          <MenuItem
            icon={<SaveAll />}
            shortcut="Strg+Umschalt+S"
            onSelect={() => void saveDocument(documentId, { as: true })}
          >
            Speichern unter …
          </MenuItem>
          <MenuSeparator />
          <MenuItem icon={<Download />} onSelect={() => void download(documentId)}>
            Herunterladen
          </MenuItem>
          {ShareDialog && (
            <MenuItem icon={<Share2 />} onSelect={() => setSharing(documentId)}>
              Weitergeben …
            </MenuItem>
          )}
        </MenuContent>
      </DocumentMenu>
      {sharing && ShareDialog && <ShareDialog documentId={documentId} onClose={() => setSharing(null)} />}
    </>
  );
}

function BusyBar({ busy }: { busy: string | null }) {
  return (
    <>
      {busy && (
        <div className="absolute inset-x-0 bottom-0 z-10 translate-y-1/2">
          <ProgressBar value={null} label={busy} />
        </div>
      )}
      <span role="status" className="sr-only">
        {busy && `${busy} …`}
      </span>
    </>
  );
}

const ReadAloudToggle = latePart(async () => (await import('../reading/read-aloud-toggle.tsx')).ReadAloudToggle);

export function ViewerToolbar({ doc }: { doc: OpenDocument }) {
  const { id, undo, redo, split, tool, toolsOpen, busy } = doc;
  const SlotsToggle = contributed.toolbarParts.slots;

  return (
    <div className="@container relative shrink-0 border-b border-line bg-surface text-ink">
      <div
        role="toolbar"
        aria-label="Ansicht und Dokument"
        className="pv-toolbar flex h-12 items-center gap-0.5 overflow-x-auto px-2"
        onWheel={scrollSideways}
      >
        <IconButton label="Rückgängig" shortcut="Strg+Z" disabled={!undo.length} onClick={() => void undoEdit(id)}>
          <Undo2 aria-hidden />
        </IconButton>
        <IconButton
          label="Wiederholen"
          shortcut="Strg+Umschalt+Z"
          disabled={!redo.length}
          onClick={() => void redoEdit(id)}
        >
          <Redo2 aria-hidden />
        </IconButton>
        <ToolbarDivider />
        <PageTurnButtons viewId={id} styleClass={ROOMY_ONLY} />
        <PageNumberInput key={id} documentId={id} />
        <ToolbarDivider />
        <IconButton label="Verkleinern" shortcut="Strg+Minus" styleClass={ZOOM_STEP} onClick={() => zoomStep(id, -1)}>
          <ZoomOut aria-hidden />
        </IconButton>
        <ZoomMenu documentId={id} />
        <IconButton label="Vergrößern" shortcut="Strg+Plus" styleClass={ZOOM_STEP} onClick={() => zoomStep(id, 1)}>
          <ZoomIn aria-hidden />
        </IconButton>
        <ToolbarDivider />
        <LayoutMenu documentId={id} split={split !== null} />
        <IconButton
          label="Ansicht drehen"
          shortcut="Strg+Umschalt+Plus"
          styleClass={WIDE_ONLY}
          onClick={() => rotateView(id, 90)}
        >
          <RotateCw aria-hidden />
        </IconButton>
        <IconButton label="Vollbild" shortcut="Strg+L" styleClass={WIDE_ONLY} onClick={() => void enterFullscreen(id)}>
          <Maximize aria-hidden />
        </IconButton>

        <IconButton label="Textansicht" onClick={() => toggleTool(id, 'reflow')}>
          <TextInitial aria-hidden />
        </IconButton>
        {SlotsToggle && <SlotsToggle documentId={id} />}
        <ReadAloudToggle documentId={id} />
        <span className="flex-1" />
        {/* Stays in reach while the rest of a narrow bar scrolls beneath it. */}
        <div className="sticky -right-2 -mr-2 flex h-full shrink-0 items-center gap-0.5 bg-surface pr-2 before:pointer-events-none before:absolute before:inset-y-0 before:-left-4 before:w-4 before:bg-linear-to-r before:from-surface/0 before:to-surface">
          <IconButton label="Werkzeuge" active={toolsOpen || tool !== null} onClick={() => toggleToolList(id)}>
            <LayoutGrid aria-hidden />
          </IconButton>
          <IconButton label="Drucken" shortcut="Strg+P" styleClass={ROOMY_ONLY} onClick={() => void printDocument(id)}>
            <Printer aria-hidden />
          </IconButton>
          <SaveMenu documentId={id} />
        </div>
      </div>
      <BusyBar busy={busy} />
    </div>
  );
}
