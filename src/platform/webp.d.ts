/** The bundler turns a picture into what `Picture` takes. */
declare module '*.webp' {
  const picture: number | string | { uri: string };
  export default picture;
}
