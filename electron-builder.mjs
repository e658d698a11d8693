/** Installers of the desktop program. `npm run package` builds what goes into them first. */

/** Without an address the program doesn't look for updates. */
const feed = process.env.PARVELA_UPDATE_URL?.trim();

export default {
  appId: 'halvern.parvela',
  productName: 'Parvela',
  directories: { app: 'dist-desktop', output: 'release' },
  icon: 'public/icons/icon-512.png',
  // The host is bundled: no package has to come along.
  beforeBuild: () => false,
  publish: feed ? { provider: 'generic', url: feed } : null,
  fileAssociations: [
    { ext: 'pdf', name: 'Parvela.PDF', description: 'PDF-Dokument', mimeType: 'application/pdf', role: 'Editor' },
  ],
  win: {
    target: 'nsis',
    // The updater takes only installers that this publisher signed.
    signtoolOptions: { publisherName: 'Halvern' },
  },
  nsis: { include: 'scripts/desktop-installer.nsh' },
  mac: {
    category: 'public.app-category.productivity',
    // Updates need the archive beside the disk image.
    target: [
      { target: 'dmg', arch: ['x64', 'arm64'] },
      { target: 'zip', arch: ['x64', 'arm64'] },
    ],
  },
  linux: {
    target: ['AppImage', 'deb'],
    executableName: 'parvela',
    category: 'Office',
    maintainer: 'Halvern',
  },
};
