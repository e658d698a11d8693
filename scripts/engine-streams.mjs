/**
 * Patches of the engine's worker for damaged streams, as in files that broke off, were written badly or came through a
 * program that takes them for text. Without them, a page whose text lies in one stays empty, and nothing says why.
 */

import { find, pattern } from './engine-patterns.mjs';

/** Such a stream ends with its object, or with the file. */
export function withOpenEndedStreams(worker) {
  const [, file, , , start] = find(worker, pattern('let ID=ID.stream;ID.skipToNextLine();const ID=ID.pos-1'));
  const [end, length] = find(worker, pattern('if(ID<0)throw new FormatError("Missing endstream command.")'));
  return worker.replace(
    end,
    () => `if (${length} < 0) {
      ${file}.pos = ${start};
      const rest = ${file}.getBytes();
      const isEnd = (at) => String.fromCharCode(...rest.subarray(at, at + 6)) === 'endobj';
      ${length} = rest.indexOf(101);
      while (${length} >= 0 && !isEnd(${length})) ${length} = rest.indexOf(101, ${length} + 1);
      if (${length} < 0) ${length} = rest.length;
      ${file}.pos = ${start} + ${length};
    }`,
  );
}

/**
 * Where the size of a picture among the page's own commands tells where it ends, an "EI" that stands there counts. Its
 * pixels may hold another, and what follows that would be taken for commands.
 */
export function withWholeInlinePictures(worker) {
  const [, , , , , dict] = find(
    worker,
    pattern('makeInlineImage(ID){const ID=this.lexer,ID=ID.stream,ID=new Dict(this.xref);'),
  );
  const [search, length, stream] = find(worker, pattern('default:ID=this.findDefaultInlineStreamEnd(ID)'));
  return `${worker.replace(
    search,
    () => `default: ${length} = plainLength(${dict}, ${stream}) ?? this.findDefaultInlineStreamEnd(${stream})`,
  )}
  function plainLength(dict, stream) {
    if (dict.get('F', 'Filter')) return undefined;
    const space = dict.get('CS', 'ColorSpace');
    const isMask = dict.get('IM', 'ImageMask');
    const colors = { G: 1, DeviceGray: 1, RGB: 3, DeviceRGB: 3, CMYK: 4, DeviceCMYK: 4 };
    const bits = isMask ? 1 : (Array.isArray(space) ? 1 : colors[space?.name]) * dict.get('BPC', 'BitsPerComponent');
    const length = Math.ceil((dict.get('W', 'Width') * bits) / 8) * dict.get('H', 'Height');
    if (!(length > 0)) return undefined;
    const start = stream.pos;
    stream.pos += length;
    const [end] = /^[\\0\\t\\n\\f\\r ]*EI(?![^\\0\\t\\n\\f\\r ])/.exec(String.fromCharCode(...stream.peekBytes(9))) ?? [];
    stream.pos = end ? start + length + end.length : start;
    return end && length;
  }`;
}

/** The engine draws what it can read of a page. `viewer/page-view/read-pages.ts` looks for this mark, and says so. */
export function withDamageNoted(worker) {
  const [warning] = find(worker, pattern('warn(`getOperatorList - ignoring errors during'));
  return worker.replace(
    warning,
    () => `this.handler.send('commonobj', ['damaged-page-' + this.pageIndex, 'Image', {}]);${warning}`,
  );
}
