/*
 * Runs all shared scenarios with actors that meet on the server.
 */
import { allScenarios } from '../scenarios/allScenarios';
import { meetOnServer } from './actors.fixture';

allScenarios(meetOnServer);
