/**
 * Patches of the engine's worker for photos and scans. A decoded JPEG would reach the window as a video frame, whose colours
 * are only computed when it is drawn: for a scanned page, that holds the window several times as long as drawing it. Nor may
 * the worker make a bitmap of the frame: Chromium keeps the memory of each, and a few dozen scanned pages fill gigabytes.
 */

import { find, pattern } from './engine-patterns.mjs';

/** The browser decodes the file to a bitmap at once. Only a picture that is reduced meanwhile still comes as a frame. */
export function withReadyPictures(worker) {
  async function readyPicture(picture) {
    if (picture instanceof ImageBitmap) return picture;
    try {
      const layout = { format: 'RGBX' };
      const pixels = new Uint8ClampedArray(picture.allocationSize(layout));
      await picture.copyTo(pixels, layout);
      const ready = await createImageBitmap(new ImageData(pixels, picture.displayWidth, picture.displayHeight));
      picture.close();
      return ready;
    } catch {
      // Browsers that can't do it go on with the frame.
      return picture;
    }
  }
  const [decoding, , init] = find(worker, pattern('ID=new ImageDecoder(ID);return(await ID.decode()).image'));
  const bitmap = `if(!${init}.desiredWidth)return await createImageBitmap(new Blob([${init}.data]));`;
  const [made, picture] = find(worker, pattern('width:ID.displayWidth??ID,height:ID.displayHeight??ID,bitmap:ID,'));
  const ready = `width:${picture}.displayWidth??${picture}.width,height:${picture}.displayHeight??${picture}.height,bitmap:await readyPicture(${picture}),`;
  const patched = worker.replace(decoding, () => `${bitmap}${decoding}`).replace(made, () => ready);
  return `${patched}\n${readyPicture}`;
}

/**
 * Whoever drags the scroll bar through a scan passes hundreds of pages, and the engine would decode all their pictures side
 * by side: gigabytes of memory, and the page where the person stops has to wait for all of them. With the patch a few are
 * decoded at once, and those of a page that the view has let go of meanwhile never.
 */
export function withPicturesInTurn(worker) {
  const makeQueue = () => {
    const mostAtOnce = 4;
    const wantedPages = new Set();
    const isWanted = ({ page }) => page === undefined || wantedPages.has(page);
    let running = 0;
    let waiting = [];
    return {
      want: (page) => wantedPages.add(page),
      forget(page) {
        wantedPages.delete(page);
        waiting = waiting.filter(isWanted);
      },
      async decode(page, work) {
        // The page may have been let go of while it was read.
        if (!isWanted({ page })) return new Promise(() => {});
        if (running < mostAtOnce) running++;
        else await new Promise((start) => waiting.push({ page, start }));
        try {
          return await work();
        } finally {
          // The place goes straight to the next one.
          const next = waiting.shift();
          if (next) next.start();
          else running--;
        }
      },
    };
  };
  const found = find(
    worker,
    pattern(
      '.then(async ID=>{ID=await ID.createImageData(!1,ID);ID.dataLen=ID.bitmap?ID.width*ID.height*4:ID.data.length;ID.ref=ID;ID?',
    ),
  );
  const [decoding, image, isShared] = [found[0], found[1], found.at(-1)];
  const work = decoding.slice(decoding.indexOf(`${image}.createImageData`), decoding.indexOf(';'));
  // Pictures that several pages use stay when one of them goes.
  const page = `${isShared}||this.parsingType3Font?undefined:this.pageProxyId??undefined`;
  const [cleaning, , left] = find(worker, pattern('ID.on("CleanupPage",async function({pageProxyId:ID}){'));
  const [asking, , , , asked] = find(
    worker,
    pattern(
      'ID.on("GetOperatorList",function({pageId:ID,pageIndex:ID,pageProxyId:ID,intent:ID,cacheKey:ID,annotationStorage:ID,modifiedIds:ID},ID){',
    ),
  );
  const patched = worker
    .replace(asking, () => `${asking}pictureQueue.want(${asked});`)
    .replace(decoding, () => decoding.replace(work, () => `pictureQueue.decode(${page},()=>${work})`))
    .replace(cleaning, () => `${cleaning}pictureQueue.forget(${left});`);
  return `${patched}\nconst pictureQueue = (${makeQueue})();`;
}
