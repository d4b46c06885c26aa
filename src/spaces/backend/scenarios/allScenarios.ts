import { describe } from 'vitest';
import type { Meet } from './cast';
import { channelScenarios } from './channelScenarios';
import { messageScenarios } from './messageScenarios';
import { moderationScenarios } from './moderationScenarios';
import { roleScenarios } from './roleScenarios';
import { spaceScenarios } from './spaceScenarios';
import { voiceScenarios } from './voiceScenarios';

/**
 * The tests that every backend of spaces has to pass. They try each operation with and without the
 * permission for it.
 */
export function allScenarios(meet: Meet): void {
  describe('spaces and invites', () => spaceScenarios(meet));
  describe('channels', () => channelScenarios(meet));
  describe('roles', () => roleScenarios(meet));
  describe('messages', () => messageScenarios(meet));
  describe('moderation', () => moderationScenarios(meet));
  describe('voice', () => voiceScenarios(meet));
}
