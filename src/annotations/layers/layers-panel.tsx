/** The sidebar's tree of layers. Switching them changes the view, never the document. */

import { Eye, EyeOff, Layers, RotateCcw } from 'lucide-react';
import { useEffect, useState } from 'react';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { classes } from '../../ui/controls/classes.ts';
import { EmptyState } from '../../ui/controls/empty-state.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { Tree } from '../../ui/controls/lists/tree.tsx';
import { SidePanel } from '../../ui/controls/side-panel.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import { getViewer } from '../../viewer/registry.ts';
import { reloadLayers, setLayerVisibility } from '../../viewer/view-commands.ts';
import { viewStateOf } from '../../viewer/view-store.ts';
import { type OpenDocument, showPanel } from '../../workspace/documents/document-store.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { buildLayerTree, type LayerNode, readLayerOrder } from './layer-tree.ts';

/**
 * Joins two sources: the order comes from the document's own objects, names and visibility from
 * the viewer's current configuration. Gives undefined when there is no viewer or it has no
 * configuration, which is different from an empty list.
 */
async function layersInView({ id, bytes, password }: OpenDocument): Promise<LayerNode[] | undefined> {
  // What only the engine can read keeps the engine's order.
  const order = await pdfDocumentCache(bytes, password).then(readLayerOrder, () => undefined);
  // Looked up after the wait above, so it is the viewer registered by then, if there still is one.
  const viewer = getViewer(id)?.viewer;
  // The view has no configuration before its first page.
  await viewer?.firstPagePromise;
  const config = await viewer?.optionalContentConfigPromise;
  // With an undefined `order`, the default parameter of buildLayerTree steps in and asks the
  // configuration for its own.
  return config ? buildLayerTree(config, order) : undefined;
}

function useLayerTree(doc: OpenDocument) {
  const ready = viewStateOf(doc.id, (view) => view.ready);
  // The number itself means nothing. It is a dependency of useLoaded below, so raising it has the
  // layers read again.
  const [changes, setChanges] = useState(0);
  useEffect(() => {
    if (!ready) return;
    // Aborting the signal takes the listener off the event bus when the panel closes or another
    // document comes.
    const leaving = new AbortController();
    const count = () => setChanges((before) => before + 1);
    // The nodes hold copies of each layer's visibility, made when the tree was built. Without this
    // event the eyes would keep showing the old state after a switch.
    getViewer(doc.id)?.eventBus.on('optionalcontentconfigchanged', count, { signal: leaving.signal });
    return () => leaving.abort();
  }, [doc.id, ready]);
  // Nothing is read until the view is ready. A new proxy for the same document also starts a new
  // reading.
  return useLoaded(() => (ready ? layersInView(doc) : undefined), [doc.proxy, ready, changes], { keep: true });
}

/**
 * The switches are left out of the tab order, and Tree gets the same `toggle` for activating a
 * node.
 */
function LayerTreeList({ documentId, nodes }: { documentId: string; nodes: LayerNode[] }) {
  // A label has no visibility of its own, so activating one does nothing. A layer is set to the
  // opposite of what its node shows, and its children aren't touched.
  const toggle = (node: LayerNode) => node.kind === 'layer' && setLayerVisibility(documentId, node.id, !node.visible);
  return (
    <Tree label="Ebenen" nodes={nodes} childrenOf={({ children }) => children} onActivate={toggle}>
      {(node) =>
        node.kind === 'label' ? (
          <h3 className="truncate text-caption font-bold text-muted">{node.name}</h3>
        ) : (
          <button
            type="button"
            role="switch"
            aria-checked={node.visible}
            tabIndex={-1}
            title={node.name}
            onClick={() => toggle(node)}
            className={classes('flex h-8 min-w-0 flex-1 items-center gap-2', !node.visible && 'text-muted')}
          >
            {node.visible ? (
              <Eye aria-hidden className="size-4 shrink-0" />
            ) : (
              <EyeOff aria-hidden className="size-4 shrink-0" />
            )}
            <span className="truncate">{node.name}</span>
          </button>
        )
      }
    </Tree>
  );
}

export function LayersPanel({ doc }: DocumentProps) {
  const { value: nodes, error } = useLayerTree(doc);
  // Undefined nodes mean not loaded or no configuration, so neither the list nor the empty state
  // appears. Only a loaded, empty list says that there are no layers.
  const hasNodes = !!nodes?.length;
  return (
    <SidePanel
      title="Ebenen"
      onClose={() => showPanel(doc.id, null)}
      actions={
        hasNodes && (
          <IconButton size="sm" label="Ebenen wie beim Öffnen" onClick={() => reloadLayers(doc.id)}>
            <RotateCcw aria-hidden />
          </IconButton>
        )
      }
    >
      {error && <ErrorLine styleClass="p-4">Die Ebenen dieses Dokuments lassen sich nicht lesen.</ErrorLine>}
      {nodes?.length === 0 && (
        <EmptyState icon={<Layers aria-hidden />} title="Keine Ebenen">
          Pläne und Zeichnungen bringen oft Ebenen mit, die sich hier ein- und ausblenden lassen.
        </EmptyState>
      )}
      {hasNodes && (
        <div className="p-2">
          <LayerTreeList documentId={doc.id} nodes={nodes} />
          <p className="px-2 py-3 text-caption text-muted">
            Ein- und Ausblenden wirkt nur in der Ansicht, nicht auf die Datei.
          </p>
        </div>
      )}
    </SidePanel>
  );
}
