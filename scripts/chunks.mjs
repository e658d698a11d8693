/**
 * Which modules of the build share a file. Left alone, the bundler gives every module that two views share a file of its
 * own, and on a slow line each request costs more than what it brings.
 */

import { join } from 'node:path';

const SOURCE = join(import.meta.dirname, '../src');

/** In the order in which they arrive. A module comes with the first that needs it. */
const CHUNKS = {
  start: ['workspace/frame/main.tsx'],
  /** All that stands between the first screen and the first page of a document. */
  documents: [
    'workspace/frame/start-documents.ts',
    'workspace/frame/document/document-workspace.tsx',
    'workspace/account/account-button.tsx',
    'batch/watch/watch-badge.tsx',
    'editing/placement/slots-toggle.tsx',
    'validation/panel/signature-bar-slot.tsx',
    'viewer/reading/read-aloud-toggle.tsx',
  ],
  /** What changes documents. */
  objects: ['workspace/documents/write-change.ts'],
  /** What every document has on its pages once these are shown. */
  pages: [
    'annotations/attachments/page-attachments.ts',
    'editing/direct/direct-edit-controller.tsx',
    'editing/images/image-edit-overlay.tsx',
    'editing/placement/slot-overlay.tsx',
    'editing/text-edit-overlay.tsx',
    'editing/text-editors/text-editors.tsx',
    'forms/fields/live-tab-order.ts',
    'forms/rules/live-rules.ts',
    'forms/xfa/xfa-view-part.ts',
    'viewer/overlays/flash-box.tsx',
    'viewer/page-view/fields/enter-field-step.ts',
    'viewer/placing/placement-mode-controller.tsx',
    'viewer/reading/read-aloud-bar.tsx',
  ],
};

const ICONS = /lucide-react\/dist\/esm\/lucide-react\.mjs$/;

/** The package's start page names all of its icons; a module needs those that it asks for. */
function usedIcons(code, icons) {
  const names = [...code.matchAll(/import \{([^}]*)\} from ["']lucide-react["']/g)].flatMap(([, list]) =>
    list.split(',').map((name) => name.trim().split(' ')[0]),
  );
  return icons.importedIds.filter((id) => names.some((name) => icons.files.get(name) === id.split('/').at(-1)));
}

function readIcons(graph, id) {
  const { code, importedIds } = graph.getModuleInfo(id);
  const files = new Map();
  for (const [, names, file] of code.matchAll(/export \{([^}]*)\} from ["']\.\/icons\/([^"']+)["']/g)) {
    for (const [, name] of names.matchAll(/default as (\w+)/g)) files.set(name, file);
  }
  return { importedIds, files };
}

function chunkOfModules(graph) {
  const chunks = new Map();
  // A page for tests or measuring, which is loaded from this machine.
  if (!graph.getModuleInfo(join(SOURCE, CHUNKS.start[0]))) return chunks;
  let icons;
  const add = (id, name) => {
    if (chunks.has(id)) return;
    chunks.set(id, name);
    const { code, importedIds } = graph.getModuleInfo(id);
    for (const imported of importedIds) {
      if (ICONS.test(imported)) {
        icons ??= readIcons(graph, imported);
        for (const icon of usedIcons(code, icons)) add(icon, name);
      } else add(imported, name);
    }
  };
  for (const [name, entries] of Object.entries(CHUNKS)) {
    for (const entry of entries) {
      const id = join(SOURCE, entry);
      if (!graph.getModuleInfo(id)) throw new Error(`${entry} is no longer part of the program`);
      add(id, name);
    }
  }
  return chunks;
}

export function codeSplitting() {
  let chunks;
  return {
    // The lists are complete already.
    includeDependenciesRecursively: false,
    groups: [
      {
        name(id, graph) {
          chunks ??= chunkOfModules(graph);
          return chunks.get(id) ?? null;
        },
      },
    ],
  };
}
