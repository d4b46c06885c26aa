import { FunctionsHttpError } from '@supabase/supabase-js';
import { callAsLastWord, callProcedure, supabase } from '@/core/backend';
import type { VoiceJoinResult, VoiceOperations } from '../spacesBackend';

/**
 * How often a device in voice reports to the server. The server removes people after 90 seconds
 * without a report, so two reports may be lost.
 */
const SIGN_OF_LIFE_MS = 28_000;
/** The HTTP statuses of a project that doesn't have the function `voice-token`. */
const NOT_THERE = [404, 501];

/** Reports to the server regularly while this device is in voice. */
export class SignOfLife {
  #timer?: ReturnType<typeof setInterval>;
  #isOver = false;

  start(): void {
    this.stop();
    if (this.#isOver) return;
    const timer = setInterval(async () => {
      // If the request fails, the next interval retries it.
      const { data: isInVoice } = await supabase.rpc('space_stay_in_voice');
      if (isInVoice === false) clearInterval(timer);
    }, SIGN_OF_LIFE_MS);
    this.#timer = timer;
  }

  stop(): void {
    clearInterval(this.#timer);
  }

  end(): void {
    this.#isOver = true;
    this.stop();
  }
}

export const voiceOperations = (signOfLife: SignOfLife): VoiceOperations => ({
  async joinVoice(channelId) {
    const joined = await join(channelId);
    signOfLife.start();
    return joined;
  },

  leaveVoice() {
    signOfLife.stop();
    return callProcedure('space_leave_voice');
  },

  leaveVoiceWithPage: () => callAsLastWord('space_leave_voice', {}),

  updateVoice: (patch) => callProcedure('space_update_voice', { p_patch: { ...patch } }),

  async moderateVoice(spaceId, userId, action) {
    const body = { spaceId, userId, action };
    const { error } = await supabase.functions.invoke('voice-moderate', { body });
    if (!error) return;
    await callProcedure('space_moderate_voice', {
      p_space: spaceId,
      p_user: userId,
      p_action: { ...action },
    });
  },

  startStage: (channelId, topic) =>
    callProcedure('space_start_stage', { p_channel: channelId, p_topic: topic }),

  endStage: (channelId) => callProcedure('space_end_stage', { p_channel: channelId }),
});

async function join(channelId: string): Promise<VoiceJoinResult> {
  const { data, error } = await supabase.functions.invoke('voice-token', { body: { channelId } });
  if (data?.state) return { state: data.state, livekit: data.livekit ?? null };
  if (error instanceof FunctionsHttpError && !NOT_THERE.includes(error.context.status)) {
    // A response that isn't JSON comes from a server in between, such as a proxy.
    const answer = await error.context.json().catch(() => null);
    throw Object.assign(new Error(answer?.error ?? error.message), { code: answer?.code });
  }
  return { ...(await callProcedure('space_join_voice', { p_channel: channelId })), livekit: null };
}
