// Must be the first import of each worker, because the bundler sets this object up only on pages.
Object.assign(globalThis, { __ExpoImportMetaRegistry: { url: self.location.href } });
