import { createLocalSpacesBackend } from './local/localSpacesBackend';
import type { SpacesBackend } from './spacesBackend';

/** A new backend for the account that is signed in: the one place that decides where its spaces live. */
export const chooseBackend = (): SpacesBackend => createLocalSpacesBackend();
