// @vitest-environment jsdom
import { render } from '@testing-library/react';
import { Text } from 'react-native';
import { expect, test } from 'vitest';
import { ThemeGradient } from './ThemeGradient';

test('the colours of a gradient are spread evenly from edge to edge', () => {
  const { container } = render(<ThemeGradient colors={['#111111', '#222222', '#333333']} />);
  const stops = [...container.querySelectorAll('stop')];
  // Each offset is the index divided by the last index: 0/2, 1/2 and 2/2. The values are compared
  // as text because `getAttribute` returns strings.
  expect(stops.map((stop) => stop.getAttribute('offset'))).toEqual(['0', '0.5', '1']);
});

test('with a theme that has no gradient, only the children are shown', () => {
  // No ThemeProvider surrounds it, so the default of the theme context applies. The test relies on
  // that palette having no gradient.
  const { container } = render(
    <ThemeGradient>
      <Text>Halu</Text>
    </ThemeGradient>,
  );
  expect(container.textContent).toBe('Halu');
  expect(container.querySelector('svg')).toBeNull();
});
