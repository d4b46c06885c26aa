import { globSync } from 'node:fs';

/** Every address of the app, without its first slash; "x" stands for an id. */
export const ADDRESSES = globSync('**/[!_]*.tsx', { cwd: 'src/routes' }).map((file) =>
  file.replace(/\(\w+\)\/|\/?index|\.tsx/g, '').replace(/\[\w+\]/g, 'x'),
);
