/** What outside programs are most often asked about a PDF. */

import { decodeLatin1 } from '../../src/formats/bytes.ts';
import { runJudge } from './judge.ts';

interface QpdfFindings {
  /** 0 without a finding, 1 with warnings, 2 with errors. */
  severity: 0 | 1 | 2;
  messages: string;
}

async function qpdfFindings(bytes: Uint8Array, password = ''): Promise<QpdfFindings> {
  const { status, stderr } = await runJudge('qpdf', ['--check', `--password=${password}`, 'a.pdf'], { 'a.pdf': bytes });
  return { severity: status === 0 ? 0 : status === 3 ? 1 : 2, messages: stderr.trim().slice(0, 400) };
}

/** Fails when qpdf has a finding; with `original`, only when it finds the file worse than that. */
export async function expectQpdfAccepts(
  bytes: Uint8Array,
  { original, password }: { original?: Uint8Array; password?: string } = {},
): Promise<void> {
  const { severity, messages } = await qpdfFindings(bytes, password);
  if (severity === 0 || (original && severity <= (await qpdfFindings(original, password)).severity)) return;
  throw new Error(`qpdf finds: ${messages}`);
}

/** The text as poppler reads it, of one page or of all. */
export async function popplerText(bytes: Uint8Array, pageNumber?: number): Promise<string> {
  const pages = pageNumber ? ['-f', `${pageNumber}`, '-l', `${pageNumber}`] : [];
  const { status, stdout, stderr } = await runJudge('pdftotext', [...pages, 'a.pdf', '-'], { 'a.pdf': bytes });
  if (status !== 0) throw new Error(`pdftotext can't read the file: ${stderr.slice(0, 200)}`);
  return stdout;
}

/** Every object with its streams inflated, as qpdf unpacks them; one character per byte. */
export async function unpackedObjects(bytes: Uint8Array, password = ''): Promise<string> {
  const args = ['--qdf', '--object-streams=disable', '--preserve-unreferenced', '--decrypt', `--password=${password}`];
  const { files, stderr } = await runJudge('qpdf', [...args, 'a.pdf', 'b.pdf'], { 'a.pdf': bytes });
  if (!files['b.pdf']) throw new Error(`qpdf can't unpack the file: ${stderr.slice(0, 200)}`);
  return decodeLatin1(files['b.pdf']);
}

/** The names of the fonts that poppler finds without their file. */
export async function fontsNotEmbedded(bytes: Uint8Array): Promise<string[]> {
  const { stdout } = await runJudge('pdffonts', ['a.pdf'], { 'a.pdf': bytes });
  return Array.from(
    stdout.matchAll(/^(\S+).* no +(?:yes|no) +(?:yes|no) +(?:\d+ +\d+|\[none\])$/gm),
    ([, name]) => name,
  );
}

/** The first page as poppler draws it, three bytes for each pixel; undefined when it can't. */
export async function popplerPicture(bytes: Uint8Array, longSide: number) {
  const args = ['-scale-to', `${longSide}`, '-cropbox', '-singlefile', 'a.pdf', 'a'];
  const picture = (await runJudge('pdftoppm', args, { 'a.pdf': bytes })).files['a.ppm'];
  const head = picture && /^P6\s(\d+) \d+\s255\s/.exec(decodeLatin1(picture.subarray(0, 30)));
  // A page that it can't read comes out as one pixel.
  return head && head[1] !== '1' ? { width: Number(head[1]), pixels: picture.subarray(head[0].length) } : undefined;
}

/** One per signature, such as "Signature is Valid." or "Digest Mismatch.". pdfsig ends with 0 for forged files too. */
export async function pdfsigVerdicts(bytes: Uint8Array): Promise<string[]> {
  const { stdout } = await runJudge('pdfsig', ['-nocert', 'a.pdf'], { 'a.pdf': bytes });
  return Array.from(stdout.matchAll(/Signature Validation: (.*)/g), ([, verdict]) => verdict);
}
