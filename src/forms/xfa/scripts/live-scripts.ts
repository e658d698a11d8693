/** Lets a dynamic XFA form calculate, check and react in a view. */

import { type PDFDocumentProxy, XfaLayer } from 'pdfjs-dist';
import { xfaInputs } from '../../../pdf/xfa/xfa-inputs.ts';
import { drawXfaPage, setPresence } from '../../../pdf/xfa/xfa-layer.ts';
import { notify, notifyFault } from '../../../ui/notify.ts';
import type { ViewerEntry } from '../../../viewer/registry.ts';
import { documentStore } from '../../../workspace/documents/document-store.ts';
import { isBox, isGroup, nodeValue, resolveXfaReference, setNodeValue, type XfaNode, xfaNodes } from './drawn-form.ts';
import type { CompiledXfaScript, Path, RowChangeKind } from './parse-script.ts';
import { findRows, type RepeatedGroups, rowProperty, type XfaRows } from './rows.ts';
import { runXfaScript, type XfaScriptContext } from './run-script.ts';
import { type ScriptValue, xfaToText, xfaTruthy } from './script-functions.ts';
import { collectXfaRepeats, collectXfaScripts, type XfaScripts } from './template-scripts.ts';

/** Calculations that keep changing each other stop here. */
const MOST_PASSES = 8;

interface LiveForm {
  scripts: XfaScripts;
  repeated: RepeatedGroups;
  isInitialised: boolean;
}

const liveForms = new WeakMap<PDFDocumentProxy, LiveForm>();

/** Pages that no view has drawn at the moment. Nobody types there, and what scripts write is kept like any entry. */
const distantPages = new WeakMap<PDFDocumentProxy, Map<number, Element>>();

function wholeForm(proxy: PDFDocumentProxy, container: Element): Element[] {
  const distant = distantPages.get(proxy) ?? new Map<number, Element>();
  distantPages.set(proxy, distant);
  const pages = (proxy.allXfaHtml as { children: object[] }).children;
  return pages.map((xfaHtml, index) => {
    const drawn = container.querySelector(`.page[data-page-number="${index + 1}"] .xfaLayer`);
    if (drawn?.firstChild) {
      distant.delete(index);
      return drawn;
    }
    const known =
      distant.get(index) ?? drawXfaPage(proxy, xfaHtml, XfaLayer.getPageViewport(xfaHtml, { scale: 1 }), 'display');
    distant.set(index, known);
    return known;
  });
}

/** By document: how many inputs it had when it was last calculated. With another row, or without one, they differ. */
const calculatedInputs = new Map<string, number>();

const documentOf = (proxy: PDFDocumentProxy) => documentStore.getState().docs.find((doc) => doc.proxy === proxy)?.id;

async function changeShownRows(
  proxy: PDFDocumentProxy,
  kind: RowChangeKind,
  { group, name, repeats }: XfaRows,
  index: number,
): Promise<void> {
  const id = documentOf(proxy);
  const { addressOf, changeRows } = await import('./change-rows.ts');
  const change = { kind, name, repeats, index, group: addressOf(group) };
  if (id) await changeRows(id, proxy, change);
}

/** Undefined when the script fails, which mustn't keep the others from running. */
function tryScript(
  script: CompiledXfaScript,
  node: XfaNode,
  { repeated }: LiveForm,
  more?: Partial<XfaScriptContext>,
): ScriptValue | undefined {
  try {
    const read = (path: Path) => {
      const found = resolveXfaReference(node, path);
      return found.length > 0 ? found.map(nodeValue) : [rowProperty(node, path, repeated) ?? null];
    };
    return runXfaScript(script, { own: () => nodeValue(node), read, ...more });
  } catch {
    return undefined;
  }
}

function recalculateXfa(nodes: XfaNode[], form: LiveForm): void {
  let hasChanged = true;
  for (let pass = 0; hasChanged && pass < MOST_PASSES; pass++) {
    hasChanged = false;
    for (const node of nodes) {
      const script = form.scripts.get(node.path)?.calculate;
      const result = (script && tryScript(script, node, form)) ?? null;
      const rounded = typeof result === 'number' ? Number(result.toFixed(10)) : result;
      if (rounded !== null && setNodeValue(node, xfaToText(rounded))) hasChanged = true;
    }
  }
}

function validateXfaField(node: XfaNode, input: HTMLElement, form: LiveForm): void {
  const { required, validate } = form.scripts.get(node.path) ?? {};
  const value = nodeValue(node);
  const isEmpty = !value || (isBox(input) && value === '0');
  const result = validate && !isEmpty ? tryScript(validate.script, node, form) : undefined;
  const failure = result === undefined || xfaTruthy(result) ? undefined : validate?.message;
  const message = isEmpty ? required : failure;
  if (message || input.ariaInvalid) input.title = message ?? '';
  input.ariaInvalid = message ? 'true' : null;
  node.element.style.outline = message ? '1px solid #c00' : '';
  notifyFault(node.path, message ?? null);
}

/** Before a person does anything, scripts only show and hide. Gives how many scripts couldn't run. */
function fireXfaEvent(proxy: PDFDocumentProxy, node: XfaNode, activity: string, isStart = false): number {
  const form = liveForms.get(proxy)!;
  const assign = (path: Path, value: ScriptValue) => {
    const text = xfaToText(value);
    const isPresence = path.length > 1 && path.at(-1)!.name === 'presence';
    for (const target of resolveXfaReference(node, isPresence ? path.slice(0, -1) : path)) {
      if (isPresence) setPresence(proxy, target.element, !/^(hidden|invisible|inactive)$/.test(text));
      else if (!isStart) setNodeValue(target, text);
    }
  };
  const message = (text: string) => (!isStart || activity === 'initialize') && notify.info(text);
  const events = form.scripts.get(node.path)?.events.filter((event) => event.activity === activity) ?? [];
  const failed = events.filter(({ script }) => {
    const changes: (() => void)[] = [];
    const changeRows = (kind: RowChangeKind, path: Path, index: number) => {
      const rows = findRows(node, path, form.repeated);
      if (!rows) throw new Error('Diese Zeilen gibt es im Formular nicht.');
      changes.push(() => void changeShownRows(proxy, kind, rows, index));
    };
    const context = { assign, message, ...(!isStart && { changeRows }) };
    if (!script || tryScript(script, node, form, context) === undefined) return true;
    for (const change of changes) change();
    return false;
  });
  return failed.length;
}

/** Runs the start scripts once, and those of the entries that the file has. */
function initializeXfa(proxy: PDFDocumentProxy, container: Element): void {
  const form = liveForms.get(proxy)!;
  if (form.isInitialised || form.scripts.size === 0) return;
  form.isInitialised = true;
  const nodes = xfaNodes(wholeForm(proxy, container));
  for (const node of nodes) fireXfaEvent(proxy, node, 'initialize', true);
  // What a tick has uncovered shows again.
  const filled = nodes.filter((node) => !['', '0', null].includes(nodeValue(node)));
  for (const node of filled) for (const one of ['change', 'click', 'exit']) fireXfaEvent(proxy, node, one, true);
}

export function attachXfaScripts(
  { container }: ViewerEntry,
  proxy: PDFDocumentProxy,
  template: string,
  signal: AbortSignal,
): void {
  if (!liveForms.has(proxy)) {
    const [scripts, repeated] = [collectXfaScripts(template), collectXfaRepeats(template)];
    liveForms.set(proxy, { scripts, repeated, isInitialised: false });
  }
  const form = liveForms.get(proxy)!;
  const { scripts } = form;
  let isRunning = false;
  const listen = (type: string, activitiesFor: (target: Element) => string[] | false) => {
    const listener = ({ target }: Event) => {
      if (isRunning || scripts.size === 0 || !(target instanceof Element) || !target.closest('.xfaLayer')) return;
      const activities = activitiesFor(target);
      if (!activities) return;
      isRunning = true;
      try {
        const nodes = xfaNodes(wholeForm(proxy, container));
        const node = nodes.findLast(({ element }) => element.contains(target));
        // What happens to an option happens to its group.
        const group = node?.parent && isGroup(node.parent) ? node.parent : undefined;
        let failed = 0;
        for (const activity of activities)
          for (const one of [node, group]) if (one) failed += fireXfaEvent(proxy, one, activity);
        if (failed > 0 && target.closest('button')) notify.info('Diese Schaltfläche funktioniert in Parvela nicht.');
        recalculateXfa(nodes, form);
        if (type === 'focusout' && node?.input) validateXfaField(node, node.input, form);
      } finally {
        isRunning = false;
      }
    };
    container.addEventListener(type, listener, { signal });
  };

  // A box raises both events for one tick.
  listen('change', (target) => isBox(target) && ['change', 'click']);
  listen('input', (target) => !isBox(target) && ['change']);
  listen('click', (target) => target.closest('button') !== null && ['click']);
  listen('focusout', () => ['exit']);
  initializeXfa(proxy, container);
  const id = documentOf(proxy) ?? '';
  const inputs = xfaInputs(proxy).length;
  if ((calculatedInputs.get(id) ?? inputs) !== inputs) recalculateXfa(xfaNodes(wholeForm(proxy, container)), form);
  calculatedInputs.set(id, inputs);
}
