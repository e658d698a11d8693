/** The type under which a file is attached or handed out. */

const MIME_TYPES = new Map([
  ['pdf', 'application/pdf'],
  ['xml', 'application/xml'],
  ['json', 'application/json'],
  ['csv', 'text/csv'],
  ['txt', 'text/plain'],
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
  ['xlsx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'],
  ['odt', 'application/vnd.oasis.opendocument.text'],
  ['ods', 'application/vnd.oasis.opendocument.spreadsheet'],
  ['zip', 'application/zip'],
]);

export function mimeTypeFor(fileName: string): string {
  // Without a dot `lastIndexOf` gives -1 and the slice starts at 0, so the whole name counts as
  // extension: `PDF` gives `application/pdf`. Of `a.tar.gz` only `gz` is looked up, which the map
  // doesn't have.
  const extension = fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase();
  return MIME_TYPES.get(extension) ?? 'application/octet-stream';
}
