/** The bundler replaces the import of a WebAssembly file with its URL. */
declare module '*.wasm' {
  const address: string;
  export default address;
}
