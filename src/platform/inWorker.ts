// The first import of each worker: the bundler sets this up on pages only.
Object.assign(globalThis, { __ExpoImportMetaRegistry: { url: self.location.href } });
