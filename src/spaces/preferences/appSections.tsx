/*
 * Holds the sections for appearance, accessibility, voice, text and advanced settings. They are
 * mostly declarations: a Toggle or Choice gets the name of a preference and does the reading and
 * writing itself, so the sections keep no state and pass no values around. Changes therefore take
 * effect without a save step. The exception is the reset in the advanced section, which acts on
 * the stores directly.
 */
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { useLayout } from '@/ui/useLayout';
import { getPrefs } from '../state/spacesPrefs';
import { useSpacesStore } from '../state/spacesStore';
import { Choice, Group, LinkRow, Note, Toggle } from './controls';
import { Preview } from './Preview';
import { SpacesThemePicker } from './SpacesThemePicker';

/**
 * The number is what gets stored and compared, the label is only for display: 15 becomes '15px'. A
 * stored size outside this list leaves every option unchecked.
 */
const TEXT_SIZES = [13, 14, 15, 16, 18].map((value) => ({ value, label: `${value}px` }));

/**
 * The sample on top follows the message choices below through the shared preferences, without
 * props. The member list switch appears only on a wide layout; hiding it doesn't alter the stored
 * value.
 */
export function Appearance() {
  const t = useT();
  const { isWide } = useLayout();
  return (
    <>
      <Preview />
      <Group title={t('spaces.pref.theme')}>
        <SpacesThemePicker />
      </Group>
      <Group title={t('spaces.pref.sounds')}>
        <Toggle pref="soundEffects" text="soundEffects" />
      </Group>
      <Group title={t('spaces.pref.messages')}>
        <Choice
          pref="messageDisplay"
          title={t('spaces.pref.messageDisplay')}
          options={[
            { value: 'cozy', label: t('spaces.pref.cozy'), hint: t('spaces.pref.cozyDesc') },
            {
              value: 'compact',
              label: t('spaces.pref.compact'),
              hint: t('spaces.pref.compactDesc'),
            },
          ]}
        />
        <Choice pref="fontSize" title={t('spaces.pref.textSize')} options={TEXT_SIZES} />
        <Choice
          pref="timeFormat"
          title={t('spaces.pref.timeFormat')}
          options={[
            { value: '12h', label: t('spaces.pref.h12') },
            { value: '24h', label: t('spaces.pref.h24') },
          ]}
        />
      </Group>
      {isWide && (
        <Group title={t('spaces.pref.layout')}>
          <Toggle pref="showMemberList" text="showMemberList" />
        </Group>
      )}
    </>
  );
}

/**
 * Repeats the sample message, because the role colour and spoiler settings show in it as well. The
 * option values are the ones the sample compares with: 'names' colours the name, 'dot' puts a dot
 * before it, and 'off' matches neither.
 */
export function Accessibility() {
  const t = useT();
  const tx = useTx();
  return (
    <>
      <Preview />
      <Group title={t('spaces.pref.motion')}>
        <Toggle pref="reduceMotion" text="reduceMotion" />
      </Group>
      <Group title={t('spaces.pref.roleColours')}>
        <Choice
          pref="roleColors"
          title={t('spaces.pref.displayRoleColours')}
          options={[
            { value: 'names', label: t('spaces.pref.inNames') },
            { value: 'dot', label: t('spaces.pref.nextToNames') },
            { value: 'off', label: tx("Don't show") },
          ]}
        />
      </Group>
      <Group title={t('spaces.pref.spoilers')}>
        <Toggle pref="revealSpoilers" text="revealSpoilers" />
      </Group>
    </>
  );
}

/**
 * The names of preferences and texts differ here. For example, `noiseSuppression` uses 'noise',
 * which leads to the texts `spaces.pref.noise` and `spaces.pref.noiseDesc`.
 */
export function Voice() {
  const t = useT();
  return (
    <>
      <Note>{t('spaces.pref.phoneRoute')}</Note>
      <Group title={t('spaces.pref.inputMode')}>
        <Choice
          pref="inputMode"
          title={t('spaces.pref.howTalk')}
          options={[
            {
              value: 'voice',
              label: t('spaces.pref.voiceActivity'),
              hint: t('spaces.pref.voiceActivityDesc'),
            },
          ]}
        />
      </Group>
      <Group title={t('spaces.pref.processing')}>
        <Toggle pref="noiseSuppression" text="noise" />
        <Toggle pref="echoCancellation" text="echo" />
        <Toggle pref="autoGainControl" text="agc" />
      </Group>
      <Group title={t('spaces.pref.joining')}>
        <Toggle pref="joinMuted" text="joinMuted" />
      </Group>
      <Note>{t('spaces.pref.voiceE2ee')}</Note>
    </>
  );
}

/**
 * On a narrow layout the switch for sending with Enter is left out, but its preference keeps its
 * value.
 */
export function TextMedia() {
  const t = useT();
  const { isWide } = useLayout();
  return (
    <>
      <Group title={t('spaces.pref.sending')}>
        {isWide && <Toggle pref="enterToSend" text="enterToSend" />}
        <Toggle pref="convertEmoticons" text="emoticons" />
      </Group>
      <Group title={t('spaces.pref.media')}>
        <Toggle pref="inlineImages" text="inlineImages" />
      </Group>
    </>
  );
}

/**
 * Both rows act on press, and `reset` runs without asking for confirmation first.
 */
export function Advanced() {
  const t = useT();

  // Takes the actions from the store at the moment of the press, so the section needn't subscribe
  // to it.
  function reset() {
    const { setMyStatus, toast } = useSpacesStore.getState();
    // Must come before the status is read. `getPrefs()` is called again afterwards for that
    // reason: a status taken before the reset would be the old one, and that would be sent.
    getPrefs().reset();
    // Send the status, because it was reset too, and other members still see the old one.
    setMyStatus(getPrefs().myStatus);
    // Runs straight after the call above, without awaiting a result from it.
    toast(t('spaces.pref.resetDone'), 'success');
  }

  return (
    <>
      <Group title={t('spaces.pref.developer')}>
        <Toggle pref="developerMode" text="devMode" />
      </Group>
      <Group title={t('spaces.pref.reset')}>
        <LinkRow
          danger
          icon="refresh"
          label={t('spaces.pref.resetAll')}
          hint={t('spaces.pref.resetHint')}
          onPress={reset}
        />
      </Group>
    </>
  );
}
