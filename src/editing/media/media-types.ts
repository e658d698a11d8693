/** Which video and audio files can be placed on a page. */

export type MediaKind = 'video' | 'audio' | 'other';

/** By file name ending. */
const MEDIA_TYPES: Readonly<Record<string, string>> = {
  mp4: 'video/mp4',
  m4v: 'video/mp4',
  webm: 'video/webm',
  mov: 'video/quicktime',
  ogv: 'video/ogg',
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  oga: 'audio/ogg',
  swf: 'application/x-shockwave-flash',
  flv: 'video/x-flv',
};

function mediaMimeType(fileName: string): string {
  const ending = /\.([^.]+)$/.exec(fileName)?.[1].toLowerCase() ?? '';
  return Object.hasOwn(MEDIA_TYPES, ending) ? MEDIA_TYPES[ending] : 'application/octet-stream';
}

/** What readers can play; Flash no longer. */
export function mediaKind(mimeType: string): MediaKind {
  if (/^video\/(mp4|webm|ogg|quicktime)$/.test(mimeType)) return 'video';
  return /^audio\/(mpeg|mp4|aac|wav|x-wav|ogg|webm)$/.test(mimeType) ? 'audio' : 'other';
}

/** Browsers have names of their own for some types (M4A as "audio/x-m4a"); then the file name decides. */
export function mediaTypeOf({ name, type }: Pick<File, 'name' | 'type'>): string {
  const plain = type.split(';')[0].trim().toLowerCase();
  return mediaKind(plain) === 'other' ? mediaMimeType(name) : plain;
}

/** For readers that know only the old file name entry: a letter with an accent becomes the letter and "_". */
export function asciiFileName(name: string): string {
  return name.normalize('NFKD').replace(/[^\x20-\x7e]/gu, '_');
}
