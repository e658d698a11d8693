/** Lets a dynamic XFA form calculate, check and react in a view. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { notify } from '../../../ui/notify.ts';
import type { ViewerEntry } from '../../../viewer/registry.ts';
import { restoreRadioChoices } from '../radio-choices.ts';
import { isBox, nodeValue, resolveXfaReference, setNodeValue, type XfaNode, xfaNodes } from './drawn-form.ts';
import type { CompiledXfaScript, Path } from './parse-script.ts';
import { runXfaScript, type XfaScriptContext } from './run-script.ts';
import { type ScriptValue, xfaToText, xfaTruthy } from './script-functions.ts';
import { collectXfaScripts, type XfaScripts } from './template-scripts.ts';

/** Calculations that keep changing each other stop here. */
const MOST_PASSES = 8;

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
  if (message) notify.error(message);
}

export function attachXfaScripts(
  { container, eventBus }: ViewerEntry,
  proxy: PDFDocumentProxy,
  template: string,
  signal: AbortSignal,
): void {
  const scripts = collectXfaScripts(template);
  // Pages are drawn anew on zooming and scrolling; the engine's ids of their elements stay.
  const keyOf = ({ element, path }: XfaNode) => element.dataset.elementId ?? path;
  const initialised = new Set<string>();
  const hidden = new Set<string>();
  let isRunning = false;

  const showOrHide = (node: XfaNode) => {
    const isHidden = hidden.has(keyOf(node));
    if (isHidden || node.element.ariaHidden) node.element.style.visibility = isHidden ? 'hidden' : '';
    node.element.ariaHidden = isHidden ? 'true' : null;
  };
  const fire = (node: XfaNode, activity: string) => {
    const assign = (path: Path, value: ScriptValue) => {
      const text = xfaToText(value);
      const isPresence = path.length > 1 && path.at(-1)!.name === 'presence';
      for (const target of resolveXfaReference(node, isPresence ? path.slice(0, -1) : path)) {
        if (isPresence) {
          hidden[/^(hidden|invisible|inactive)$/.test(text) ? 'add' : 'delete'](keyOf(target));
          showOrHide(target);
        } else if (activity !== 'initialize') setNodeValue(target, text);
      }
    };
    for (const event of scripts.get(node.path)?.events ?? []) {
      if (event.activity === activity) tryScript(event.script, node, { assign, message: (text) => notify.info(text) });
    }
  };
  const onDrawn = () => {
    restoreRadioChoices(proxy, container);
    for (const node of xfaNodes(container)) {
      if (!initialised.has(keyOf(node))) fire(node, 'initialize');
      initialised.add(keyOf(node));
      showOrHide(node);
    }
  };
  const listen = (type: string, activitiesFor: (target: Element) => string[] | false) => {
    const listener = ({ target }: Event) => {
      if (isRunning || scripts.size === 0 || !(target instanceof Element) || !target.closest('.xfaLayer')) return;
      const activities = activitiesFor(target);
      if (!activities) return;
      isRunning = true;
      try {
        const nodes = xfaNodes(container);
        const node = nodes.findLast(({ element }) => element.contains(target));
        if (node) for (const activity of activities) fire(node, activity);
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
  eventBus.on('xfalayerrendered', onDrawn, { signal });
  onDrawn();
}
