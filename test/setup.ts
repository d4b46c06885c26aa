import { afterAll } from 'vitest';
import { providePlainDevice } from './plainDevice';

afterAll(providePlainDevice());
