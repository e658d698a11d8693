/** The named elements of drawn XFA pages, as scripts see them. */

import { dataValue, shownValue, typedValue } from '../../../pdf/xfa/typed-values.ts';
import type { Path } from './parse-script.ts';

export interface XfaNode {
  /** Empty for a page. */
  name: string;
  /** The names from the top down, joined by points. */
  path: string;
  parent?: XfaNode;
  children: XfaNode[];
  element: HTMLElement;
  input?: HTMLInputElement;
}

/** In document order. A group that goes on on further pages is one, with all that it holds. */
export function xfaNodes(layers: Iterable<Element>): XfaNode[] {
  const nodes = new Map<Element | null | undefined, XfaNode>();
  const groups = new Map<string | undefined, XfaNode>();
  const named = [...layers].flatMap((layer) => [...layer.querySelectorAll<HTMLElement>('[xfaName], .xfaPage')]);
  for (const element of named) {
    const parent = nodes.get(element.parentElement?.closest('[xfaName], .xfaPage'));
    const name = element.matches('.xfaPage') ? '' : element.getAttribute('xfaName')!;
    const { elementId } = element.dataset;
    const same = name && element.matches('.xfaSubform') ? groups.get(elementId) : undefined;
    if (same) {
      nodes.set(element, same);
      continue;
    }
    const first = element.querySelector<HTMLInputElement>('input, select, textarea');
    const input = first?.closest('[xfaName]') === element ? first : undefined;
    const node = { name, path: [parent?.path, name].filter(Boolean).join('.'), parent, children: [], element, input };
    parent?.children.push(node);
    nodes.set(element, node);
    if (elementId) groups.set(elementId, node);
  }
  return [...new Set(nodes.values())];
}

export const isBox = (input: Element) => input.matches('[type=checkbox], [type=radio]');

/** Of options, which often have no names of their own. */
export const isGroup = ({ element }: XfaNode) => element.matches('.xfaExclgroup');

const optionsOf = ({ element }: XfaNode) => [...element.querySelectorAll<HTMLInputElement>('input[type=radio]')];

const onValue = (box: Element) => box.getAttribute('xfaOn') ?? '1';

export function nodeValue(node: XfaNode): string | null {
  const input = isGroup(node) ? optionsOf(node).find(({ checked }) => checked) : node.input;
  if (input && isBox(input)) return input.checked ? onValue(input) : '0';
  return input ? dataValue(input, input.value) : null;
}

/** With the event of a person's edit, or the engine wouldn't keep it. True when the value is another now. */
export function setNodeValue(node: XfaNode, text: string): boolean {
  const input = isGroup(node) ? optionsOf(node).find((option) => onValue(option) === text) : node.input;
  const before = nodeValue(node);
  if (!input || before === text) return false;
  if (isBox(input)) input.checked = isGroup(node) || (text !== '' && text !== '0');
  else input.value = shownValue(input, typedValue(input, text));
  if (nodeValue(node) === before) return false;
  input.dispatchEvent(new Event(isBox(input) ? 'change' : 'input', { bubbles: true }));
  return true;
}

export function namedChildren({ children }: XfaNode, name: string): XfaNode[] {
  return children.flatMap((child) => (child.name ? (child.name === name ? [child] : []) : namedChildren(child, name)));
}

/** Pages are no groups. */
export function groupAround({ parent }: XfaNode): XfaNode | undefined {
  return parent && !parent.name ? groupAround(parent) : parent;
}

function follow(start: XfaNode | undefined, path: Path): XfaNode[] {
  let found = start ? [start] : [];
  for (const { name, index = 0 } of path)
    found = found.flatMap((one) => namedChildren(one, name).filter((_, place) => index === '*' || index === place));
  return found;
}

/** Looks from the node's parent outwards, unless the path begins with the node itself. */
export function resolveXfaReference(node: XfaNode, path: Path): XfaNode[] {
  if (path[0]?.name === '$') {
    let start: XfaNode | undefined = node;
    let depth = 1;
    for (; start && path[depth]?.name === 'parent'; depth++) start = groupAround(start);
    return follow(start, path.slice(depth));
  }
  for (let scope = node.parent; scope; scope = scope.parent) {
    const found = follow(scope, path);
    if (found.length > 0) return found;
  }
  return [];
}
