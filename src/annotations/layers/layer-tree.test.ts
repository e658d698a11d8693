/*
 * Checks that buildLayerTree lists all layers of the configuration, with trimmed names, when the
 * order is empty, while an order that holds only a childless label is kept as given.
 */
import { expect, test } from 'vitest';
import { buildLayerTree } from './layer-tree.ts';

test('a document that lists no layers for showing still shows those it has', () => {
  const layers = new Map([['4R', { name: ' Wasserzeichen ', visible: true }]]);
  const config = {
    getOrder: () => [],
    getGroup: (id: string) => layers.get(id) ?? null,
    [Symbol.iterator]: () => layers.entries(),
  };
  expect(buildLayerTree(config, [])).toMatchObject([{ id: '4R', name: 'Wasserzeichen' }]);
  expect(buildLayerTree(config, [{ name: 'Plan', order: [] }])).toEqual([
    { kind: 'label', name: 'Plan', children: [] },
  ]);
});
