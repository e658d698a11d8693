/** A second view beside a document's own, on the same document or on another open one. */

import { X, ZoomIn, ZoomOut } from 'lucide-react';
import { useShallow } from 'zustand/react/shallow';
import { IconButton } from '../ui/controls/icon-button.tsx';
import { Select } from '../ui/controls/select.tsx';
import { documentStore, type OpenDocument } from '../workspace/documents/document-store.ts';
import { listedNames } from '../workspace/documents/listed-names.ts';
import { PageViewer } from './page-viewer.tsx';
import { PageTurnButtons, ToolbarDivider } from './toolbar/viewer-toolbar.tsx';
import { zoomStep } from './view-commands.ts';
import { splitViewId, viewStateOf } from './view-store.ts';

/**
 * The page count is 0 until the view knows it. The status element is there from the start and
 * merely stays empty, so "Seite 1 von 0" never appears.
 */
function PageText({ viewId }: { viewId: string }) {
  const page = viewStateOf(viewId, (view) => view.page);
  const pages = viewStateOf(viewId, (view) => view.pages);
  return (
    <span role="status" className="px-1.5 text-label whitespace-nowrap text-muted tabular-nums">
      {pages > 0 && `Seite ${page} von ${pages}`}
    </span>
  );
}

export function SplitView({ doc }: { doc: OpenDocument }) {
  // The second view has a view state under its own id, so turning pages or zooming here leaves the
  // first view alone even when both show the same document.
  const viewId = splitViewId(doc.id);
  // The document that was shown may have been closed.
  const shown = documentStore(({ docs }) => docs.find(({ id }) => id === doc.split)) ?? doc;
  // Names and ids are matched by index below, so both must come from the same list in the same
  // order.
  const names = documentStore(useShallow(({ docs }) => listedNames(docs)));
  // map builds a new array on each call. useShallow compares the elements, so the component
  // renders again only when an id really changed, and the store doesn't see a new result every
  // time.
  const ids = documentStore(useShallow(({ docs }) => docs.map(({ id }) => id)));
  // The choice is stored on the document that owns the split, not on the one shown in it. Choosing
  // the same document stores its own id, which is different from null, the value the close button
  // sets.
  const show = (split: string | null) => documentStore.getState().patch(doc.id, { split });

  // The viewer is keyed by the shown document, so another choice mounts a new one, although the
  // view id stays the same.
  return (
    <section
      className="flex min-h-0 min-w-0 flex-1 flex-col border-line-strong max-sm:border-t sm:border-l"
      aria-label="Zweite Ansicht"
    >
      <div
        role="toolbar"
        aria-label="Zweite Ansicht"
        className="flex min-h-12 shrink-0 flex-wrap items-center gap-0.5 border-b border-line bg-surface px-2 py-1"
      >
        <Select
          aria-label="Dokument in der zweiten Ansicht"
          value={shown.id}
          onChange={({ target }) => show(target.value)}
          styleClass="h-8! w-auto! max-w-full grow field-sizing-content"
        >
          {ids.map((id, index) => (
            <option key={id} value={id}>
              {id === doc.id ? `${names[index]} (dasselbe)` : names[index]}
            </option>
          ))}
        </Select>
        <ToolbarDivider />
        <PageTurnButtons viewId={viewId} />
        <PageText viewId={viewId} />
        <IconButton label="Verkleinern" onClick={() => zoomStep(viewId, -1)}>
          <ZoomOut aria-hidden />
        </IconButton>
        <IconButton label="Vergrößern" onClick={() => zoomStep(viewId, 1)}>
          <ZoomIn aria-hidden />
        </IconButton>
        <IconButton styleClass="ml-auto" label="Geteiltes Fenster schließen" onClick={() => show(null)}>
          <X aria-hidden />
        </IconButton>
      </div>
      {/* A form of its own: the browser would take radio buttons of the same name in both views for one group. */}
      <form className="relative min-h-0 flex-1" onSubmit={(event) => event.preventDefault()}>
        <PageViewer key={shown.id} doc={shown} viewId={viewId} />
      </form>
    </section>
  );
}
