/** Makes a tagged PDF of an office, web or Markdown file. Loaded when the first one is opened. */

import { listWithMore } from '../formats/list-text.ts';
import { decodeTextFile } from '../formats/text-decoding.ts';
import type { ConversionFormat } from '../workspace/files/converters.ts';
import { ConversionError, type FlowDocument } from './flow-document.ts';
import { Gaps } from './gaps.ts';
import { decodeHtml, readHtml } from './html-reader.ts';
import { renderFlowDocument } from './layout/render-flow.ts';
import { renderSlideDeck } from './layout/render-slides.ts';
import { readMarkdown } from './markdown/markdown-reader.ts';
import { readOds } from './sheets/read-ods.ts';
import { readXlsx } from './sheets/read-xlsx.ts';
import { sheetsToFlow } from './sheets/sheets-to-flow.ts';
import { readOdp } from './slides/read-odp.ts';
import { readPptx } from './slides/read-pptx.ts';
import { readDocx } from './texts/docx-reader.ts';
import { readOdt } from './texts/odt-reader.ts';

type Reader = (bytes: Uint8Array, title: string, gaps: Gaps) => FlowDocument | Promise<FlowDocument>;

const FLOW_READERS: Record<Exclude<ConversionFormat, 'pptx' | 'odp'>, Reader> = {
  docx: (bytes, _, gaps) => readDocx(bytes, gaps),
  odt: (bytes, _, gaps) => readOdt(bytes, gaps),
  xlsx: async (bytes, title, gaps) => sheetsToFlow(await readXlsx(bytes, gaps), title, gaps),
  ods: async (bytes, title, gaps) => sheetsToFlow(await readOds(bytes, gaps), title, gaps),
  md: (bytes) => readMarkdown(decodeTextFile(bytes)),
  html: (bytes, _, gaps) => readHtml(decodeHtml(bytes), gaps),
};

async function convert(kind: string, bytes: Uint8Array, title: string, gaps: Gaps): Promise<Uint8Array> {
  if (kind === 'pptx') return renderSlideDeck(readPptx(bytes, gaps), title, gaps);
  if (kind === 'odp') return renderSlideDeck(readOdp(bytes, gaps), title, gaps);
  const read = Object.hasOwn(FLOW_READERS, kind) ? FLOW_READERS[kind as keyof typeof FLOW_READERS] : FLOW_READERS.html;
  return renderFlowDocument(await read(bytes, title, gaps), title, gaps);
}

function noticeOf(gaps: Gaps, fileName: string): string {
  const missing = gaps.text();
  const sheets = Array.from(gaps.printedInPart, (name) => `„${name}“`);
  return [
    gaps.hasWhiteText &&
      `Im PDF aus ${fileName} steht auch Text in weißer Schrift: Man sieht ihn nicht, kann ihn aber kopieren.`,
    missing && `Nicht alles aus ${fileName} steht im PDF. Es fehlt: ${missing}.`,
    gaps.hiddenSlides.length > 0 &&
      `Das PDF aus ${fileName} zeigt auch ausgeblendete Folien. Das betrifft Folie ${listWithMore(gaps.hiddenSlides)}.`,
    sheets.length > 0 &&
      `Das PDF aus ${fileName} zeigt auch, was außerhalb der Druckbereiche steht. Das betrifft ${listWithMore(sheets)}.`,
  ]
    .filter(Boolean)
    .join(' ');
}

/**
 * Kinds that nobody knows are read as HTML. Fails with a sentence for the person. `tell` is called once, with what is
 * missing in the PDF and what nobody may expect there, if there is anything to say.
 */
export async function convertToPdf(
  kind: string,
  bytes: Uint8Array,
  fileName: string,
  tell?: (sentence: string) => void,
): Promise<Uint8Array> {
  const title = fileName.replace(/\.[^.]+$/, '');
  const gaps = new Gaps();
  try {
    const pdf = await convert(kind, bytes, title, gaps);
    const notice = noticeOf(gaps, fileName);
    if (notice) tell?.(notice);
    return pdf;
  } catch (error) {
    if (error instanceof ConversionError) throw error;
    // Forged files may lead anywhere; what the platform then says is English.
    throw new ConversionError('Die Datei ließ sich nicht umwandeln.', { cause: error });
  }
}
