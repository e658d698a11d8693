/*
 * Opens forms whose drawing differs from the value and checks the text the engine reports: the
 * value where a letter was lost, the drawing where it is a format or an addition.
 */
import { expect, test } from 'vitest';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { filledElsewhere } from './fields-fixture.ts';

test.each([
  ['Ayşe Weber', 'Ay e Weber', 'Ayşe Weber'],
  ['1234.5', '1.234,50', '1.234,50'],
  ['Nguyen', 'N. Nguyen', 'N. Nguyen'],
])('the view shows "%s", drawn as "%s", as "%s"', async (value, drawn, shown) => {
  const proxy = await openRenderDocument(await filledElsewhere(value, drawn));
  const [field] = await (await proxy.getPage(1)).getAnnotations();
  expect(field.textContent).toEqual([shown]);
  await proxy.loadingTask.destroy();
});
