/*
 * Registers objects that hold marked dictionaries in different ways, then records which marks the
 * walk meets and in what order. The search that stops early runs over the same document
 * afterwards.
 */
import { expect, test } from 'vitest';
import { createPdf } from '../document.ts';
import { nameAt } from './dict-entries.ts';
import { someDict, walkDicts } from './walk-dicts.ts';

test('meets dictionaries inside dictionaries, arrays and streams once each, down to twelve levels', async () => {
  const doc = await createPdf();
  const { context } = doc;
  // The marked dictionary ends up `levels` steps below the registered object: 12 is still visited,
  // 13 is not.
  const nested = (levels: number, Mark: string) =>
    Array.from({ length: levels }).reduce<ReturnType<typeof context.obj>>(
      (Inner) => context.obj({ Inner }) as never,
      context.obj({ Mark }) as never,
    );
  const shared = context.register(context.obj({ Mark: 'shared' }));
  // Two references to `shared` stand here, yet it is met once, on its own turn.
  context.register(context.obj([[{ Mark: 'inArray', Other: shared }], shared]));
  context.register(context.stream('', { Mark: 'stream', Resources: { Mark: 'inStream' } }));
  context.register(nested(12, 'deep'));
  context.register(nested(13, 'tooDeep'));

  const met: string[] = [];
  walkDicts(doc, (dict, stream) => {
    const mark = nameAt(dict, 'Mark');
    if (mark) met.push(stream ? `${mark}!` : mark);
  });
  expect(met).toEqual(['shared', 'inArray', 'stream!', 'inStream', 'deep']);

  let last: string | undefined;
  const isInArray = (dict: Parameters<typeof nameAt>[0]) => {
    last = nameAt(dict, 'Mark');
    return last === 'inArray';
  };
  expect(someDict(doc, isInArray)).toBe(true);
  // Had the search gone on, a later dictionary would have overwritten `last`.
  expect(last).toBe('inArray');
});
