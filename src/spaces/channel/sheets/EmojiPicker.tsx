/*
 * Offers emojis in titled groups, plus a field for typing one that is not listed. Both ways end in
 * onPick. Choosing does not close the sheet by itself; the parent does that in its callback.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { gridKeys } from '@/media/pickers/gridKeys';
import { Field } from '../../kit/Field';
import { SectionLabel } from '../../kit/SectionLabel';
import { Sheet } from '../../kit/Sheet';
import { EmojiCell } from '../picker/EmojiCell';

/**
 * Each entry holds a translation key and its emojis, separated by exactly one space: a double
 * space would produce an empty cell. An emoji may recur in another group but not within one,
 * because it is also the React key there.
 */
const GROUPS = [
  ['spaces.emoji.frequent', '👍 😂 🔥 ❤️ 💯 👀 🎉 😭 🙏 ✅ 😎 🤝'],
  [
    'stickers.group_smileys',
    '😀 😁 😅 🤣 😊 😇 🙂 😉 😍 🥰 😘 😜 🤪 🤔 🫡 🤫 😐 😏 😬 😴 🤯 🥳 😤 😡 🥺 😱 🤡 💀 👻 🤖',
  ],
  ['spaces.emoji.gestures', '👋 👌 ✌️ 🤞 🤟 🤘 👈 👉 👆 👇 👏 🙌 💪 🫶 🖖 ✊'],
  ['stickers.group_objects', '🎮 🕹️ 🎧 🎤 📚 💻 🖥️ 📱 🔒 🛡️ 🔑 ⚡ 🚀 🏆 🎯 📌 💡 🧠 ☕ 🍕'],
  ['stickers.group_symbols', '❤️ 🧡 💛 💚 💙 💜 🖤 🤍 ✨ ⭐ 🌈 ❓ ❗ ⚠️ 🚫 ➕ 🆗 🆒 🔴 🟢'],
] as const;

/** Picks the emoji for a reaction. */
export function EmojiPicker({
  onPick,
  onClose,
}: {
  onPick: (emoji: string) => void;
  onClose: () => void;
}) {
  const t = useT();
  // Submitted without the spaces around it. Blank text picks nothing.
  const [typed, setTyped] = useState('');

  return (
    <Sheet visible onClose={onClose} title={t('spaces.emoji.title')}>
      <Field
        placeholder={t('spaces.emoji.ph')}
        value={typed}
        onChangeText={setTyped}
        onSubmitEditing={() => typed.trim() && onPick(typed.trim())}
      />
      <View {...gridKeys()}>
        {GROUPS.map(([title, emojis]) => (
          <View key={title}>
            <SectionLabel style={styles.title}>{t(title)}</SectionLabel>
            <View style={styles.grid}>
              {emojis.split(' ').map((emoji) => (
                <EmojiCell key={emoji} emoji={emoji} size={44} onPress={() => onPick(emoji)} />
              ))}
            </View>
          </View>
        ))}
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  title: { paddingTop: 14, paddingBottom: 4 },
  grid: { flexDirection: 'row', flexWrap: 'wrap' },
});
