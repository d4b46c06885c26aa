/**
 * Tells screen readers whether a button is on or off. Browsers need "pressed", because they support
 * "selected" only for tabs and options. Phones support only "selected".
 */
export const chosenState = (isChosen?: boolean) => ({
  'aria-pressed': isChosen,
  accessibilityState: { selected: isChosen },
});
