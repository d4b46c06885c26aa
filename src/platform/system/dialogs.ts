import { Alert } from 'react-native';
import { whenUncovered } from './cover';

export interface DialogButton {
  label: string;
  style?: 'cancel' | 'destructive';
}

export interface Dialog {
  title: string;
  message?: string;
  /** At most three, because Android shows no more. */
  buttons: DialogButton[];
}

/** Returns the tapped button, or null if the person closed the dialog in another way. */
export const showDialog = ({ title, message, buttons }: Dialog): Promise<DialogButton | null> =>
  new Promise((resolve) =>
    whenUncovered(() =>
      Alert.alert(
        title,
        message,
        buttons.map((button) => ({
          text: button.label,
          style: button.style,
          onPress: () => resolve(button),
        })),
        { cancelable: true, onDismiss: () => resolve(null) },
      ),
    ),
  );
