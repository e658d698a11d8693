/** Tests share a browser one after another: each file begins on a device where nothing was kept by the ones before it. */

localStorage.clear();
sessionStorage.clear();
for (const { name } of await indexedDB.databases()) {
  await new Promise<void>((done, fail) => {
    const request = indexedDB.deleteDatabase(name as string);
    request.onsuccess = () => done();
    request.onerror = () => fail(request.error);
  });
}

export {};
