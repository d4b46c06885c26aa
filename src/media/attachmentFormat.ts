const MIN_CHUNK_SIZE = 1024;
const MAX_CHUNK_SIZE = 4_194_304;

/** In bytes of the readable file. Each sender chooses its own. */
export const isValidChunkSize = (value: unknown): value is number =>
  Number.isInteger(value) && Number(value) >= MIN_CHUNK_SIZE && Number(value) <= MAX_CHUNK_SIZE;
