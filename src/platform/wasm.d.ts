/** The bundler turns a program file into its address. */
declare module '*.wasm' {
  const address: string;
  export default address;
}
