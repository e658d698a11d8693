import { expect, test } from 'vitest';
import { loadPdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { makeXfaForm, XFA_DATA, XFA_END, XFA_START, XFA_TEMPLATE } from '../../pdf/xfa/xfa-fixture.ts';
import { xfaInputs } from '../../pdf/xfa/xfa-inputs.ts';
import { collectFieldValues } from '../exchange/field-values.ts';
import { xfaToAcroForm } from './convert-xfa.ts';

test('the converted form keeps its texts, its data and what was typed and chosen', async () => {
  const option = (name: string) =>
    `<field name="${name}" w="30mm" h="8mm"><ui><checkButton shape="round"/></ui><items><text>${name}</text></items></field>`;
  const more = `<draw w="50mm" h="8mm"><value><text>Ihr Antrag</text></value></draw><exclGroup name="anrede" layout="tb">${option('Herr')}${option('Frau')}</exclGroup></subform>`;
  const data = XFA_DATA.replace('<name/>', '<name/><anrede>Frau</anrede>');
  const proxy = await openRenderDocument(
    await makeXfaForm(XFA_START + XFA_TEMPLATE.replace('</subform>', more) + data + XFA_END),
  );
  const keys = xfaInputs(proxy).map(({ attributes }) => attributes!.dataId!);
  proxy.annotationStorage.setValue(keys[1], { value: 'Łukasz' });
  proxy.annotationStorage.setValue(keys[2], { value: 'Herr' });
  const bytes = await xfaToAcroForm(proxy, 'Antrag');
  expect(Object.fromEntries(collectFieldValues(await loadPdf(bytes)))).toEqual({
    'antrag.person.ort': 'Köln',
    'antrag.person.name': 'Łukasz',
    'antrag.person.anrede': 'Herr',
  });
  const converted = await openRenderDocument(bytes);
  const { items } = await (await converted.getPage(1)).getTextContent();
  expect(items).toContainEqual(expect.objectContaining({ str: 'Ihr Antrag' }));
  for (const one of [proxy, converted]) await one.loadingTask.destroy();
});
