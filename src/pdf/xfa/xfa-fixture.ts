/** For tests: a dynamic XFA form for a person's town and name. */

import { PDFName, PDFString } from '@cantoo/pdf-lib';
import { createPdf, savePdf } from '../document.ts';

export const XFA_START =
  '<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/" xmlns:xfa=\'http://www.xfa.org/schema/xfa-data/1.0/\'>';
/**
 * The first `</subform>` closes `person`, and `xfaWith` relies on that. The XML comment in the
 * last field holds a closing tag that a plain text search would take for the template's end.
 */
export const XFA_TEMPLATE = `<template xmlns="http://www.xfa.org/schema/xfa-template/3.3/">
  <subform name="antrag" layout="tb">
    <pageSet><pageArea><contentArea w="200mm" h="280mm"/><medium short="210mm" long="297mm"/></pageArea></pageSet>
    <subform name="person" w="200mm" layout="tb">
      <field name="ort" w="100mm" h="10mm"><ui><textEdit/></ui></field>
      <field name="name" w="100mm" h="10mm"><ui><textEdit/></ui><!-- </template> comes below --></field>
    </subform>
  </subform></template>`;
export const XFA_DATA =
  '<xfa:datasets><xfa:data><antrag><person><ort>Köln</ort><name/></person></antrag></xfa:data></xfa:datasets>';
export const XFA_END = '</xdp:xdp>';

/** The same form with more behind its two fields, and data for that. */
export function xfaWith(content: string, data = ''): string {
  // Only the first match is replaced, so the content lands inside `person`. Coming from a
  // function, it keeps its dollar signs; in a replacement string, sequences like `$&` would have a
  // meaning.
  const template = XFA_TEMPLATE.replace('</subform>', () => `${content}</subform>`);
  return XFA_START + template + XFA_DATA.replace('<name/>', `<name/>${data}`) + XFA_END;
}

export const xfaField = (name: string, content = '', ui = '<textEdit/>') =>
  `<field name="${name}" w="60mm" h="12mm"><ui>${ui}</ui>${content}</field>`;

export const xfaItems = (texts: string[], attributes = '') =>
  `<items ${attributes}>${texts.map((text) => `<text>${text}</text>`).join('')}</items>`;

/** Its options have no names, as in most real forms. */
export function xfaGroup(name: string, values: string[], content = ''): string {
  // The single item is the value that the option stands for when it is chosen; the name sits on
  // the group alone.
  const option = (value: string) =>
    `<field w="30mm" h="8mm"><ui><checkButton shape="round"/></ui>${xfaItems([value])}</field>`;
  return `<exclGroup name="${name}" layout="tb">${values.map(option).join('')}${content}</exclGroup>`;
}

/** The form's XML in one stream, or as packets with their names. */
export async function makeXfaForm(
  xml: string | [name: string, xml: string][] = XFA_START + XFA_TEMPLATE + XFA_DATA + XFA_END,
): Promise<Uint8Array> {
  const pdf = await createPdf();
  pdf.addPage().drawText('Bitte warten');
  const { catalog, context } = pdf;
  // A PDF stream has to be an indirect object, so it is registered and only its reference goes
  // into the form.
  const stream = (text: string) => context.register(context.flateStream(new TextEncoder().encode(text)));
  // Packets become one flat array in which names and streams alternate: two packets give name,
  // stream, name, stream.
  const parts =
    typeof xml === 'string' ? stream(xml) : xml.flatMap(([name, text]) => [PDFString.of(name), stream(text)]);
  catalog.set(PDFName.of('AcroForm'), context.obj({ XFA: parts, Fields: [] }));
  // Tells viewers that the page's own content is a placeholder and that the pages have to be built
  // from the template.
  catalog.set(PDFName.of('NeedsRendering'), context.obj(true));
  return savePdf(pdf);
}
