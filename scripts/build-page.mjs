/** `node scripts/build-page.mjs HTML FOLDER`: builds one page that uses the program's own code. */

import { build } from 'vite';

const [input, outDir] = process.argv.slice(2);
await build({ logLevel: 'error', build: { outDir, emptyOutDir: true, minify: false, rolldownOptions: { input } } });
