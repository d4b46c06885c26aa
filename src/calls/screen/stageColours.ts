/** The colours of a call's screen, which is dark in every theme. */
export const STAGE = {
  ground: '#070908',
  tile: '#191D1A',
  glass: 'rgba(237,231,217,0.12)',
  glassHovered: 'rgba(237,231,217,0.2)',
  shade: 'rgba(7,9,8,0.62)',
  amber: '#D6A657',
  green: '#2E8555',
  red: '#C8402F',
  white: '#FFFFFF',
};
