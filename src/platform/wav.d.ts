/** The bundler turns a sound file into its address, on a phone into a number that stands for it. */
declare module '*.wav' {
  const file: string | number;
  export default file;
}
