/** For a button that is on or off. Browsers know "selected" only of tabs and options, phones only that. */
export const chosenState = (isChosen?: boolean) => ({
  'aria-pressed': isChosen,
  accessibilityState: { selected: isChosen },
});
