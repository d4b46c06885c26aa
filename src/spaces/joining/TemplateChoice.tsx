/*
 * Lists the templates a new space can start from, with a way out for people who already have an
 * invite. A press turns the card's id into a full template with `getTemplate` and hands it to the
 * parent, which passes the chosen id back for the highlight. The invite button leaves this flow by
 * replacing the screen, so going back from the discover screen doesn't return here.
 */
import { router } from 'expo-router';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Button } from '../kit/Button';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { spacesStyles, useS } from '../kit/tokens';
import { getTemplate, type SpaceTemplate } from '../model/templates';

interface TemplateChoiceProps {
  /**
   * Compared with the ids in `CARDS`. An id that isn't there highlights no card.
   */
  chosenId: string;
  onChoose: (template: SpaceTemplate) => void;
}

/**
 * The order here is the order on screen. An id is used for `getTemplate` and for two translations,
 * such as `spaces.tpl.study` and `spaces.tpl.studyDesc`, so a new entry needs all three. The
 * colours are fixed and don't follow the theme.
 */
const CARDS = [
  { id: 'friends', color: '#5865D9', icon: 'people' },
  { id: 'gaming', color: '#E0457B', icon: 'game-controller' },
  { id: 'study', color: '#2FA36B', icon: 'school' },
  { id: 'community', color: '#E08A2E', icon: 'globe-outline' },
  { id: 'creator', color: '#9B5DE5', icon: 'sparkles' },
  { id: 'blank', color: '#3C8DDB', icon: 'add' },
] as const;

export function TemplateChoice({ chosenId, onChoose }: TemplateChoiceProps) {
  const t = useT();
  const S = useS();
  const styles = useStyles();

  return (
    <View style={styles.cards}>
      {CARDS.map(({ id, color, icon }) => (
        <Hoverable
          key={id}
          aria-label={t(`spaces.tpl.${id}`)}
          onPress={() => onChoose(getTemplate(id))}
          style={[styles.card, id === chosenId && styles.chosen]}
        >
          <View style={[styles.badge, { backgroundColor: color }]}>
            <View style={styles.sheen} />
            <Ico name={icon} size={24} color="#FFFFFF" />
          </View>
          <View style={styles.texts}>
            <Text style={styles.title}>{t(`spaces.tpl.${id}`)}</Text>
            <Text style={styles.text}>{t(`spaces.tpl.${id}Desc`)}</Text>
          </View>
          <Ico name="chevron-forward" size={18} color={S.text3} />
        </Hoverable>
      ))}
      <View style={styles.invite}>
        <Text style={styles.title}>{t('spaces.create.haveInvite')}</Text>
        <Button
          kind="secondary"
          title={t('spaces.create.join')}
          onPress={() => router.replace('/space/discover')}
        />
      </View>
    </View>
  );
}

/**
 * The sheen lightens the top half of the badge, 24 of its 48. It is positioned absolutely so that
 * it doesn't push the icon off centre, and `overflow: 'hidden'` on the badge clips it to the
 * rounded corners.
 */
const useStyles = spacesStyles((S) => ({
  cards: { gap: 8 },
  card: {
    padding: 12,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.card,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
  },
  chosen: { borderColor: S.activeBorder },
  badge: {
    width: 48,
    height: 48,
    borderRadius: 14,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
  },
  sheen: {
    position: 'absolute',
    top: 0,
    width: '100%',
    height: '50%',
    backgroundColor: 'rgba(255,255,255,0.12)',
  },
  texts: { flex: 1, gap: 2 },
  title: { color: S.text, fontSize: 15.5, fontWeight: '600' },
  text: { color: S.text2, fontSize: 13 },
  invite: {
    marginTop: 10,
    padding: 16,
    borderRadius: 12,
    backgroundColor: S.bg1,
    alignItems: 'center',
    gap: 10,
  },
}));
