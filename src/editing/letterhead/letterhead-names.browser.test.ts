import { expect, test } from 'vitest';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { makeDin5008Letterhead } from './din5008-letterhead.ts';

test('the letterhead names its sender in letters of any script', async () => {
  const profile = { vorname: 'محمد', nachname: 'Mu\u0308ller', strasse: 'Ringweg 17', plz: '47058', ort: 'Duisburg' };
  const doc = await openRenderDocument(await makeDin5008Letterhead(profile));
  const { items } = await (await doc.getPage(1)).getTextContent();
  await doc.loadingTask.destroy();
  const text = items.map((item) => ('str' in item ? item.str : '')).join('');
  expect(text.match(/محمد/g)).toHaveLength(3);
  expect(text.match(/Müller/g)).toHaveLength(3);
});
