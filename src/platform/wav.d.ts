/**
 * The bundler replaces the import of a sound file with its URL, or with an asset number on phones.
 */
declare module '*.wav' {
  const file: string | number;
  export default file;
}
