/*
 * Registers the tests of voice channels and stages: joining, switching devices on, moderating
 * others and running a stage. `rooms` extends the usual community with a voice room, a stage and
 * short helpers, and each test starts from it. Voice state lives with the space, so what one actor
 * does is checked in that actor's store or another's, after waiting for the event. The order of
 * joins and permission changes matters, since later expectations build on them.
 */
import { expect, test } from 'vitest';
import { FOR_ROLE } from '../../model/channel';
import { NONE, P, type PermissionBits } from '../../model/permissions';
import type { VoiceModeration } from '../spacesBackend';
import { type Actor, community, expectRefusals, type Meet, spaceOf } from './cast';

export function voiceScenarios(meet: Meet): void {
  async function rooms() {
    const cast = await community(meet);
    const { owner, spaceId, channel } = cast;
    return {
      ...cast,
      room: channel('Hangout').id,
      stage: channel('Town Hall').id,
      denyAll: (channelId: string, deny: PermissionBits) =>
        owner.does.setOverwrite(channelId, { type: FOR_ROLE, id: spaceId, allow: NONE, deny }),
      moderate: (actor: Actor, target: Actor, action: VoiceModeration) =>
        actor.does.moderateVoice(spaceId, target.id, action),
      /** Waits for the voice state of `target` in the store of `actor`. */
      sees: (actor: Actor, target = actor) =>
        actor.sees(spaceId, ({ voiceStates }) =>
          voiceStates.find(({ userId }) => userId === target.id),
        ),
    };
  }

  test('a person is in one voice channel at a time, and cannot join full or forbidden ones', async () => {
    const { owner, mod, member, stranger, general, room, stage, sees } = await rooms();
    await owner.does.updateChannel(room, { userLimit: 1 });
    await member.store.joinVoice(room);
    await sees(member).toMatchObject({ channelId: room, selfMute: false, suppress: false });
    // Joining the channel one is already in works even at its limit of 1. The moderator then gets
    // in beyond the limit.
    await member.does.joinVoice(room);
    await mod.does.joinVoice(room);
    await member.store.joinVoice(stage);
    await sees(member).toMatchObject({ channelId: stage, selfMute: true, suppress: true });
    // The member has moved to the stage, so it is the moderator who now fills the single place in
    // the room.
    await expectRefusals([
      [() => member.does.joinVoice(room), 'This channel is full (1/1).'],
      [() => member.does.joinVoice(general), 'Channel not found'],
      [
        () => stranger.does.joinVoice(stage),
        'You don’t have permission to connect to this channel.',
      ],
    ]);

    const own = await spaceOf(member, 'blank');
    // The limit of one voice channel reaches across spaces: joining here removes the member from
    // the stage of the first space.
    await member.store.joinVoice(own.channel('General').id);
    await sees(member).toBeUndefined();
    await member.store.leaveVoice();
    await member.sees(own.spaceId, ({ voiceStates }) => voiceStates).toEqual([]);
  });

  test('people can only switch on what their permissions allow, and a refused change changes nothing', async () => {
    const { member, room, stage, denyAll, sees } = await rooms();
    const { does } = member;
    await does.joinVoice(room);
    await does.updateVoice({ selfDeaf: true, selfVideo: true });
    // Deafening also muted the member, and ending it does not unmute them, so `selfMute` stays
    // true below.
    await does.updateVoice({ selfDeaf: false });
    await sees(member).toMatchObject({ selfDeaf: false, selfMute: true, selfVideo: true });

    await denyAll(room, P.SPEAK | P.STREAM);
    await denyAll(stage, P.REQUEST_TO_SPEAK);
    await expectRefusals([
      [() => does.updateVoice({ selfMute: false }), 'You don’t have permission to speak here.'],
      [() => does.updateVoice({ selfStream: true }), 'You don’t have the Video permission here.'],
    ]);
    // Without the right to speak, a person can still join, but comes in muted.
    expect((await does.joinVoice(room)).state.selfMute).toBe(true);
    await does.joinVoice(stage);
    // The patch is refused as a whole. `selfDeaf` would be allowed alone, yet it must stay false.
    await expectRefusals([
      [
        () => does.updateVoice({ selfDeaf: true, requestToSpeak: true }),
        'You can’t request to speak here.',
      ],
    ]);
    // Video works here because `P.STREAM` is denied only in the room. The change also gives the
    // next check a state newer than the refusal.
    await does.updateVoice({ selfVideo: true });
    await sees(member).toMatchObject({ channelId: stage, selfVideo: true, selfDeaf: false });
  });

  test('moderators can mute, move and disconnect members who rank below them', async () => {
    const { owner, mod, member, spaceId, general, room, stage, role, denyAll, moderate, sees } =
      await rooms();
    const elsewhere = await spaceOf(mod, 'blank');
    for (const { does } of [owner, member]) await does.joinVoice(room);
    await denyAll(stage, P.CONNECT);
    // A key needs its permission even when its value is false, and even for oneself. An action
    // with one forbidden part is refused entirely, so the `serverDeaf` sent along with the move
    // must not stick.
    await expectRefusals([
      [() => moderate(owner, mod, { serverMute: true }), 'That member is not in voice.'],
      [() => moderate(mod, owner, { serverMute: true }), 'They have an equal or higher role.'],
      [() => moderate(member, member, { serverMute: false }), 'You need Mute Members.'],
      [() => moderate(member, member, { serverDeaf: false }), 'You need Deafen Members.'],
      [() => moderate(member, member, { moveTo: stage }), 'You need Move Members.'],
      [
        () => moderate(mod, member, { serverDeaf: true, moveTo: stage }),
        'You can’t move people to a channel you can’t join.',
      ],
      [
        () => moderate(mod, member, { moveTo: elsewhere.channel('General').id }),
        'Channel not found',
      ],
      [() => moderate(mod, member, { moveTo: general }), 'Channel not found'],
      [
        () => mod.does.moderateVoice(elsewhere.spaceId, member.id, { moveTo: null }),
        'That member is not in voice.',
      ],
    ]);

    await moderate(mod, member, { serverMute: true });
    await sees(mod, member).toMatchObject({ serverMute: true, serverDeaf: false });
    await expectRefusals([
      [() => member.does.updateVoice({ selfMute: false }), 'You were muted by a moderator.'],
    ]);
    // The one who moves must be able to join the channel, not the one who is moved: the member has
    // no Connect permission there.
    await moderate(owner, member, { moveTo: stage });
    await sees(owner, member).toMatchObject({ channelId: stage });

    // The new list replaces the old one, so the moderator loses the Moderator role and its rights
    // on the stage.
    await owner.does.setMemberRoles(spaceId, mod.id, [role('Verified').id]);
    await expectRefusals([
      [() => moderate(mod, member, { suppress: false }), 'Only stage moderators can do that.'],
    ]);
    await moderate(owner, member, { suppress: true });
    // Suppression belongs to stages, so moving to an ordinary room clears it.
    await moderate(owner, member, { moveTo: room });
    await sees(owner, member).toMatchObject({ channelId: room, suppress: false });
    await moderate(owner, member, { moveTo: null });
    await sees(owner, member).toBeUndefined();
  });

  test('moderators can start and end a stage, and let listeners speak', async () => {
    const { owner, mod, member, spaceId, stage, moderate, sees } = await rooms();
    expect((await mod.does.joinVoice(stage)).state).toMatchObject({
      suppress: false,
      selfMute: true,
    });
    await member.does.joinVoice(stage);
    await mod.does.startStage(stage, ' Plans ');
    await mod
      .sees(spaceId, ({ stages }) => stages)
      .toMatchObject([{ topic: 'Plans', startedBy: mod.id }]);
    // The moderator joined before the start and may speak. The owner joins the running stage as a
    // listener, so owning the space doesn't make someone a speaker.
    expect((await owner.does.joinVoice(stage)).state.suppress).toBe(true);
    await expectRefusals([
      [() => mod.does.startStage(stage, ' '), 'Add a topic for your stage.'],
      [() => member.does.startStage(stage, 'Mine'), 'Only stage moderators can start a stage.'],
      [() => member.does.endStage(stage), 'Only stage moderators can end a stage.'],
      [() => moderate(member, member, { suppress: false }), 'Raise your hand to ask to speak.'],
    ]);

    await member.does.updateVoice({ requestToSpeak: true });
    await sees(member).toMatchObject({ requestToSpeakAt: expect.any(String) });
    // The member asked to speak, so the approval also unmutes them and clears the request.
    await moderate(mod, member, { suppress: false });
    await sees(mod, member).toMatchObject({
      suppress: false,
      selfMute: false,
      requestToSpeakAt: null,
    });
    // Stepping back to the audience needs no moderator, unlike the opposite direction, which was
    // refused above.
    await moderate(member, member, { suppress: true });
    await sees(member).toMatchObject({ suppress: true, selfMute: false });
    // This time there was no request, so the member may speak but stays muted until they unmute
    // themselves.
    await moderate(mod, member, { suppress: false });
    await sees(mod, member).toMatchObject({ suppress: false, selfMute: true });

    // Ending the stage disconnects the listening owner and also the member who could speak. Only
    // the moderator remains in voice.
    await mod.does.endStage(stage);
    await mod
      .sees(spaceId, ({ stages, voiceStates }) => [stages, voiceStates])
      .toMatchObject([[], [{ userId: mod.id }]]);
  });
}
