/** Enters the layers of copied pages in their new document. Without that, readers show what was switched off. */

import { PDFArray, PDFDict, type PDFDocument, PDFName, type PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { resolveDict, resolveItems, resolveObject } from '../object-readers.ts';
import { dictAt, ensureDict, hasName } from '../objects/dict-entries.ts';
import type { ObjectCopier } from './object-copier.ts';

/** Deeper lists go in a circle. */
const MAX_ORDER_DEPTH = 20;

/**
 * Has to run after the pages are copied: `copies` then tells which layers came along, and only
 * these are entered. What the target already lists stays in front.
 */
export function copyLayers(source: PDFDocument, target: PDFDocument, { copy, copies }: ObjectCopier): void {
  const properties = dictAt(source.catalog, 'OCProperties');
  const items = (dict: PDFDict | undefined, key: string) => resolveItems(source, dict?.get(PDFName.of(key)));
  const isCopied = (group: PDFObject) => group instanceof PDFRef && copies.get(group) instanceof PDFRef;
  const groups = items(properties, 'OCGs').filter(isCopied);
  // Leaves before `ensureDict`, so a target without layers gets no `OCProperties`.
  if (groups.length === 0) return;

  const view = dictAt(properties, 'D');
  const startsOff = (dict?: PDFDict) => hasName(dict, 'BaseState', 'OFF');
  const [on, off] = [new Set(items(view, 'ON')), new Set(items(view, 'OFF'))];
  // `OFF` wins over `ON`. If the base state is off and `ON` lists only A, then A is on and B is
  // off.
  const isOff = (group: PDFObject) => off.has(group) || (startsOff(view) && !on.has(group));

  /** Nested lists with their labels, without the layers that stay behind. */
  function copiedOnly(list: PDFObject[], depth = 0): PDFObject[] {
    const kept = list.flatMap((item) => {
      const object = resolveObject(source, item);
      if (object instanceof PDFDict) return isCopied(item) ? [item] : [];
      // What is neither a layer nor a list is a label and stays for now.
      if (!(object instanceof PDFArray)) return object ? [object] : [];
      const inner = depth < MAX_ORDER_DEPTH ? copiedOnly(object.asArray(), depth + 1) : [];
      return inner.length > 0 ? [source.context.obj(inner)] : [];
    });
    // Labels alone are no reason to keep a list. `[Plans, [A, B]]` becomes `[Plans, [A]]` when
    // only A was copied, and empty when neither was.
    return kept.some((item) => item instanceof PDFRef || item instanceof PDFArray) ? kept : [];
  }

  const append = (dict: PDFDict, key: string, added: PDFObject[]) => {
    if (added.length === 0) return;
    const present = resolveItems(target, dict.get(PDFName.of(key)));
    dict.set(PDFName.of(key), target.context.obj([...present, ...added.map(copy)]));
  };
  const targetProperties = ensureDict(target.catalog, 'OCProperties');
  const targetView = ensureDict(targetProperties, 'D');
  append(targetProperties, 'OCGs', groups);
  append(targetView, 'OFF', groups.filter(isOff));
  // The source's base state isn't taken over. Where the target starts with everything off, the
  // visible layers must therefore be listed by name.
  if (startsOff(targetView))
    append(
      targetView,
      'ON',
      groups.filter((group) => !isOff(group)),
    );
  // One function serves flat lists such as `Locked` and nested ones such as `Order`.
  for (const key of ['Order', 'Locked', 'RBGroups']) append(targetView, key, copiedOnly(items(view, key)));

  // These say which layers switch by themselves, as a watermark does that is only printed.
  const automatic = items(view, 'AS').flatMap((item) => {
    // A clone, as the source must keep its full list of layers. An entry that affects no copied
    // layer is dropped.
    const usage = resolveDict(source, item)?.clone();
    const affected = items(usage, 'OCGs').filter(isCopied);
    usage?.set(PDFName.of('OCGs'), source.context.obj(affected));
    return usage && affected.length > 0 ? [usage] : [];
  });
  append(targetView, 'AS', automatic);
}
