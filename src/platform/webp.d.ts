/** The bundler replaces the import of an image with a source for `Picture`. */
declare module '*.webp' {
  const picture: number | string | { uri: string };
  export default picture;
}
