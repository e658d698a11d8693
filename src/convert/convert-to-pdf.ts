/** Makes a tagged PDF of an office, web or Markdown file. Loaded when the first one is opened. */

import { decodeTextFile } from '../formats/text-decoding.ts';
import type { ConversionFormat } from '../workspace/files/converters.ts';
import { ConversionError, type FlowDocument } from './flow-document.ts';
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

type Reader = (bytes: Uint8Array, title: string) => FlowDocument | Promise<FlowDocument>;

const FLOW_READERS: Record<Exclude<ConversionFormat, 'pptx' | 'odp'>, Reader> = {
  docx: (bytes) => readDocx(bytes),
  odt: (bytes) => readOdt(bytes),
  xlsx: async (bytes, title) => sheetsToFlow(await readXlsx(bytes), title),
  ods: (bytes, title) => sheetsToFlow(readOds(bytes), title),
  md: (bytes) => readMarkdown(decodeTextFile(bytes)),
  html: (bytes) => readHtml(decodeHtml(bytes)),
};

async function convert(kind: string, bytes: Uint8Array, title: string): Promise<Uint8Array> {
  if (kind === 'pptx') return renderSlideDeck(readPptx(bytes), title);
  if (kind === 'odp') return renderSlideDeck(readOdp(bytes), title);
  const read = Object.hasOwn(FLOW_READERS, kind) ? FLOW_READERS[kind as keyof typeof FLOW_READERS] : FLOW_READERS.html;
  return renderFlowDocument(await read(bytes, title), title);
}

/** Kinds that nobody knows are read as HTML. Fails with a sentence for the person. */
export async function convertToPdf(kind: string, bytes: Uint8Array, fileName: string): Promise<Uint8Array> {
  const title = fileName.replace(/\.[^.]+$/, '');
  try {
    return await convert(kind, bytes, title);
  } catch (error) {
    if (error instanceof ConversionError) throw error;
    // Forged files may lead anywhere; what the platform then says is English.
    throw new ConversionError('Die Datei ließ sich nicht umwandeln.', { cause: error });
  }
}
