/** The kinds of files that pickers offer. */

interface FileKind {
  /** What the platform's picker shows. */
  description: string;
  /** Media type to file name endings. */
  accept: Record<string, string[]>;
}

export const FILE_KINDS = {
  pdf: { description: 'PDF-Dokument', accept: { 'application/pdf': ['.pdf'] } },
  image: { description: 'Bild', accept: { 'image/png': ['.png'], 'image/jpeg': ['.jpg', '.jpeg'] } },
  xml: { description: 'E-Rechnung (XML)', accept: { 'application/xml': ['.xml'] } },
  text: { description: 'Text', accept: { 'text/plain': ['.txt'] } },
  office: {
    description: 'Word, Excel, PowerPoint, OpenDocument, HTML, Markdown',
    accept: {
      'application/vnd.openxmlformats-officedocument.wordprocessingml.document': ['.docx'],
      'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': ['.xlsx'],
      'application/vnd.oasis.opendocument.text': ['.odt'],
      'application/vnd.oasis.opendocument.spreadsheet': ['.ods'],
      'application/vnd.openxmlformats-officedocument.presentationml.presentation': ['.pptx'],
      'application/vnd.oasis.opendocument.presentation': ['.odp'],
      'text/html': ['.html', '.htm'],
      'text/markdown': ['.md', '.markdown'],
    },
  },
  formdata: {
    description: 'Formulardaten (XFDF, FDF, XML, JSON)',
    accept: {
      'application/vnd.adobe.xfdf': ['.xfdf'],
      'application/vnd.fdf': ['.fdf'],
      'application/json': ['.json'],
      'application/xml': ['.xml'],
    },
  },
  table: {
    description: 'Tabelle (CSV, Excel)',
    accept: {
      'text/csv': ['.csv'],
      'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': ['.xlsx'],
    },
  },
  action: { description: 'Aktion (JSON)', accept: { 'application/json': ['.json'] } },
  trustlist: {
    description: 'Vertrauensliste (JSON)',
    accept: { 'application/json': ['.json'], 'application/gzip': ['.gz'] },
  },
  certificate: { description: 'Zertifikat (PKCS #12)', accept: { 'application/x-pkcs12': ['.p12', '.pfx'] } },
  icc: { description: 'Farbprofil (ICC)', accept: { 'application/vnd.iccprofile': ['.icc', '.icm'] } },
  media: {
    description: 'Video oder Ton',
    accept: {
      'video/mp4': ['.mp4', '.m4v'],
      'video/webm': ['.webm'],
      'audio/mpeg': ['.mp3'],
      'audio/mp4': ['.m4a'],
      'audio/wav': ['.wav'],
      'audio/ogg': ['.ogg', '.oga'],
    },
  },
  publicCertificate: {
    description: 'Zertifikat (.cer, .crt, .pem)',
    accept: { 'application/pkix-cert': ['.cer', '.crt', '.der'], 'application/x-pem-file': ['.pem'] },
  },
} satisfies Record<string, FileKind>;

export type FileKindId = keyof typeof FILE_KINDS;

export const SAVE_PICKER_TYPES: FileKind[] = [FILE_KINDS.pdf];

/** The accept text of a file input, in the order of the kinds. */
export function acceptText(kinds: readonly FileKindId[]): string {
  return kinds.flatMap((kind) => Object.entries(FILE_KINDS[kind].accept).flat(2)).join(',');
}
