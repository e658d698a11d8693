/** Lets a dynamic XFA form calculate, check and react in a view. */

import { type PDFDocumentProxy, XfaLayer } from 'pdfjs-dist';
import { drawXfaPage, setPresence } from '../../../pdf/xfa/xfa-layer.ts';
import { notify, notifyFault } from '../../../ui/notify.ts';
import type { ViewerEntry } from '../../../viewer/registry.ts';
import { isBox, isGroup, nodeValue, resolveXfaReference, setNodeValue, type XfaNode, xfaNodes } from './drawn-form.ts';
import type { CompiledXfaScript, Path } from './parse-script.ts';
import { runXfaScript, type XfaScriptContext } from './run-script.ts';
import { type ScriptValue, xfaToText, xfaTruthy } from './script-functions.ts';
import { collectXfaScripts, type XfaScripts } from './template-scripts.ts';

/** Calculations that keep changing each other stop here. */
const MOST_PASSES = 8;

interface LiveForm {
  scripts: XfaScripts;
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

/** Undefined when the script fails, which mustn't keep the others from running. */
function tryScript(
  script: CompiledXfaScript,
  node: XfaNode,
  more?: Partial<XfaScriptContext>,
): ScriptValue | undefined {
  try {
    const read = (path: Path) => resolveXfaReference(node, path).map(nodeValue);
    return runXfaScript(script, { own: () => nodeValue(node), read, ...more });
  } catch {
    return undefined;
  }
}

function recalculateXfa(nodes: XfaNode[], scripts: XfaScripts): void {
  let hasChanged = true;
  for (let pass = 0; hasChanged && pass < MOST_PASSES; pass++) {
    hasChanged = false;
    for (const node of nodes) {
      const script = scripts.get(node.path)?.calculate;
      const result = (script && tryScript(script, node)) ?? null;
      const rounded = typeof result === 'number' ? Number(result.toFixed(10)) : result;
      if (rounded !== null && setNodeValue(node, xfaToText(rounded))) hasChanged = true;
    }
  }
}

function validateXfaField(node: XfaNode, input: HTMLElement, scripts: XfaScripts): void {
  const { required, validate } = scripts.get(node.path) ?? {};
  const value = nodeValue(node);
  const isEmpty = !value || (isBox(input) && value === '0');
  const result = validate && !isEmpty ? tryScript(validate.script, node) : undefined;
  const failure = result === undefined || xfaTruthy(result) ? undefined : validate?.message;
  const message = isEmpty ? required : failure;
  if (message || input.ariaInvalid) input.title = message ?? '';
  input.ariaInvalid = message ? 'true' : null;
  node.element.style.outline = message ? '1px solid #c00' : '';
  notifyFault(node.path, message ?? null);
}

/** Before a person does anything, scripts only show and hide. */
function fireXfaEvent(proxy: PDFDocumentProxy, node: XfaNode, activity: string, isStart = false): void {
  const assign = (path: Path, value: ScriptValue) => {
    const text = xfaToText(value);
    const isPresence = path.length > 1 && path.at(-1)!.name === 'presence';
    for (const target of resolveXfaReference(node, isPresence ? path.slice(0, -1) : path)) {
      if (isPresence) setPresence(proxy, target.element, !/^(hidden|invisible|inactive)$/.test(text));
      else if (!isStart) setNodeValue(target, text);
    }
  };
  const message = (text: string) => (!isStart || activity === 'initialize') && notify.info(text);
  for (const event of liveForms.get(proxy)?.scripts.get(node.path)?.events ?? []) {
    if (event.activity === activity) tryScript(event.script, node, { assign, message });
  }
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
  if (!liveForms.has(proxy)) liveForms.set(proxy, { scripts: collectXfaScripts(template), isInitialised: false });
  const { scripts } = liveForms.get(proxy)!;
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
        for (const activity of activities) for (const one of [node, group]) if (one) fireXfaEvent(proxy, one, activity);
        recalculateXfa(nodes, scripts);
        if (type === 'focusout' && node?.input) validateXfaField(node, node.input, scripts);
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
}
