/** Lets the rules of a form take effect in a view as the person types. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useEffect } from 'react';
import { notifyFault } from '../../ui/notify.ts';
import { freedStore, lockedWidgetsOf } from '../../validation/locked-fields/freed-documents.ts';
import { getViewer, type ViewerEntry } from '../../viewer/registry.ts';
import { documentStore, getDocument } from '../../workspace/documents/document-store.ts';
import { registerDraftEditor } from '../../workspace/documents/open-drafts.ts';
import type { ViewPartProps } from '../../workspace/tools/contributions.ts';
import { reportOutdated, reportUncalculated } from './foreign-calculations.ts';
import { reportHidden } from './hidden-entries.ts';
import { FieldRulesEngine, type InputStorage } from './rules-engine.ts';
import './live-rules.css';

type FormElement = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** Both views of a split window share one store, so what is typed in one must show in the other. */
const attached = new WeakMap<PDFDocumentProxy, { engine: Promise<FieldRulesEngine | null>; views: Set<HTMLElement> }>();

// Whoever saves right after an entry waits for the rules, which store it as it was meant.
registerDraftEditor({
  isTyping: () => false,
  write: async (documentId) => {
    const proxy = getDocument(documentId)?.proxy;
    if (proxy) await attached.get(proxy)?.engine.catch(() => {});
  },
  discard: () => {},
});

/** Documents whose person knows that some of the calculations aren't done here. */
const warned = new Set<string>();

/** By document, the totals that lacked a part when the person was last told. */
const toldOpen = new Map<string, string>();

/** By document, the totals that a signature keeps as they were, as the person was told last. */
const toldLocked = new Map<string, string>();

/** By document, the fields that were hidden with their entries when the person was last told, or when it was opened. */
const knownHidden = new Map<string, string[]>();

/** Documents that have been looked through for results that another program left as they were. */
const lookedThrough = new Set<string>();

function formElementOf({ target }: Event): FormElement | undefined {
  const isField = target instanceof Element && target.matches('.annotationLayer :is(input, textarea, select)');
  return isField ? (target as FormElement) : undefined;
}

function markChecked(documentId: string, element: FormElement, message: string | null): void {
  notifyFault(`${documentId} ${element.name}`, message && `${element.ariaLabel || element.name}: ${message}`);
  if (message) {
    element.ariaInvalid = 'true';
    element.title = message;
  } else if (element.ariaInvalid) {
    element.ariaInvalid = null;
    element.removeAttribute('title');
  }
}

const EMPTIED = 'Das ist ein Pflichtfeld. Es ist jetzt leer.';

function showIn(view: HTMLElement, name: string, text: string): void {
  for (const input of view.querySelectorAll<HTMLInputElement>('.annotationLayer :is(input, textarea)')) {
    if (input.name === name && input !== document.activeElement) input.value = text;
  }
}

async function loadEngine(proxy: PDFDocumentProxy, documentId: string): Promise<FieldRulesEngine | null> {
  const record = getDocument(documentId);
  // A damaged form keeps its fields as they are.
  const locked = record ? await lockedWidgetsOf(record).catch(() => new Set()) : new Set();
  return FieldRulesEngine.load(proxy, (id) => locked.has(id) && !freedStore.getState()[documentId]);
}

/** Gives the way to detach. Nothing is calculated before the person changes a field, so opening changes no document. */
function attachFieldRules(
  { container, eventBus }: ViewerEntry,
  proxy: PDFDocumentProxy,
  documentId: string,
): () => void {
  const shared = attached.get(proxy) ?? { engine: loadEngine(proxy, documentId), views: new Set() };
  attached.set(proxy, shared);
  shared.views.add(container);
  const storage = proxy.annotationStorage as InputStorage;
  const detaching = new AbortController();
  const { signal } = detaching;

  // Also what happens while the engine loads is taken up.
  const withEngine = (work: (engine: FieldRulesEngine) => void) =>
    void shared.engine.then(
      (engine) => engine && !signal.aborted && work(engine),
      (error) => signal.aborted || console.error(error),
    );
  const sync = () => withEngine((engine) => engine.sync(storage, container));
  const run = (engine: FieldRulesEngine, typedInto?: string) => {
    const changed = engine.run(storage, typedInto);
    for (const view of shared.views) engine.sync(storage, view, typedInto ? changed : undefined);
  };

  const warn = (engine: FieldRulesEngine, typedInto: string) => {
    const open = [...engine.withoutPart(storage)];
    const isNew = open.length > 0 && open.join() !== toldOpen.get(documentId);
    toldOpen.set(documentId, open.join());
    const outdated = warned.has(documentId) ? [] : engine.outdated(typedInto);
    if (outdated.length > 0) warned.add(documentId);
    if (isNew || outdated.length > 0) reportOutdated([...new Set([...outdated, ...open])]);
  };
  const tellLocked = (engine: FieldRulesEngine) => {
    const names = engine.uncalculated(storage, true);
    if (names.join() === (toldLocked.get(documentId) ?? '')) return;
    toldLocked.set(documentId, names.join());
    reportUncalculated(names, true);
  };

  const tellHidden = (engine: FieldRulesEngine) => {
    const names = engine.hiddenEntries(storage);
    const known = knownHidden.get(documentId) ?? [];
    knownHidden.set(documentId, names);
    reportHidden(names.filter((name) => !known.includes(name)));
  };

  /** Not those that were empty from the start: whoever passes them may still come back. */
  const emptied = new WeakSet<FormElement>();
  const onChange = (event: Event) => {
    const element = formElementOf(event);
    if (!element) return;
    const { name, value } = element;
    if (element.required && !value.trim()) emptied.add(element);
    else emptied.delete(element);
    withEngine((engine) => {
      // Each key runs only what follows from it; the end of an entry, a tick or a choice runs everything.
      if (event.type !== 'input') {
        run(engine);
        tellLocked(engine);
        tellHidden(engine);
        return warn(engine, name);
      }
      engine.takeTyped(storage, name, value);
      run(engine, name);
    });
  };
  const onLeave = (event: Event) => {
    const element = formElementOf(event);
    if (!element?.name) return;
    markChecked(documentId, element, emptied.has(element) ? EMPTIED : null);
    // The rendering engine has just put the text from the file back into a calculated field.
    sync();
    withEngine((engine) => {
      const text = engine.formatTyped(storage, element.name);
      for (const view of text === null ? [] : shared.views) showIn(view, element.name, text!);
      const wrong = engine.check(storage, element.name);
      if (wrong) markChecked(documentId, element, wrong);
    });
  };
  // A reset button tells each of its fields; one run after the last is enough.
  let isResetting = false;
  const onReset = () => {
    if (isResetting) return;
    isResetting = true;
    withEngine((engine) => {
      isResetting = false;
      engine.forgetDrawnTexts(storage);
      run(engine);
    });
  };

  container.addEventListener('input', onChange, { signal });
  container.addEventListener('change', onChange, { signal });
  container.addEventListener('focusout', onLeave, { signal });
  container.addEventListener('resetform', onReset, { signal, capture: true });
  eventBus.on('annotationlayerrendered', sync, { signal });
  withEngine((engine) => {
    // Whoever fills the form from a file is told there.
    knownHidden.set(documentId, engine.hiddenEntries(storage));
    if (engine.takeEarlier(storage)) {
      run(engine);
      tellHidden(engine);
    }
    if (lookedThrough.has(documentId)) return;
    lookedThrough.add(documentId);
    reportUncalculated(engine.uncalculated(storage, false));
    tellLocked(engine);
  });
  sync();
  return () => {
    detaching.abort();
    shared.views.delete(container);
  };
}

export function LiveRules({ documentId, viewId }: ViewPartProps): null {
  const proxy = documentStore(({ docs }) => docs.find(({ id }) => id === documentId)?.proxy);
  useEffect(() => {
    const entry = getViewer(viewId);
    if (entry && proxy && !proxy.isPureXfa) return attachFieldRules(entry, proxy, documentId);
  }, [viewId, proxy, documentId]);
  return null;
}
