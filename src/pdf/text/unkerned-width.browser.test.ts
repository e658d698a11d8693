/*
 * Measures one text in a loaded font, with and without `fontKerning` on the context.
 */
import '@fontsource-variable/manrope/wght.css';
import { expect, test } from 'vitest';
import { unkernedWidth } from './unkerned-width.ts';

test('letters keep their width in browsers that always kern, too', async () => {
  await document.fonts.load('100px "Manrope Variable"');
  const context = document.createElement('canvas').getContext('2d')!;
  context.font = '100px "Manrope Variable"';
  // Has to come before `unkernedWidth(context, …)`, which leaves kerning off on this context.
  const kerned = context.measureText('AVAVA Tür').width;
  // Hiding `fontKerning` makes `unkernedWidth` add up single letters; `measureText` must still run
  // on the real canvas context.
  const alwaysKerns = new Proxy(context, {
    has: (target, name) => name !== 'fontKerning' && name in target,
    get: (target, name) =>
      name === 'measureText' ? (text: string) => target.measureText(text) : Reflect.get(target, name),
  });

  const separate = unkernedWidth(alwaysKerns, 'AVAVA Tür');
  expect(separate).toBeGreaterThan(kerned + 5);
  expect(separate).toBeCloseTo(unkernedWidth(context, 'AVAVA Tür'), 1);
});
