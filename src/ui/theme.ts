// The one dark theme. Ask for the role, not the value: some roles share a colour today.

export const darkColors = {
  ink950: '#0E161D',
  ink925: '#0E161D',
  ink900: '#121B23',
  ink875: '#111A21',
  ink850: '#151D24',
  ink800: '#1D2832',
  ink760: '#273033',
  card: '#151D24',
  cardPrimary: '#182129',
  cardSecondary: '#0F171D',
  cardWarm: '#151D24',
  input: '#0F171D',
  cardLine: 'rgba(176, 188, 198, 0.05)',
  line: 'rgba(176, 188, 198, 0.18)',
  lineStrong: 'rgba(176, 188, 198, 0.12)',
  text: '#F3F2EE',
  textWarm: '#F1EEE7',
  muted: '#78838D',
  mutedStrong: '#AAB1B8',
  amber: '#DEB365',
  amberBright: '#E8BC70',
  amberText: '#DEB365',
  amberSoft: 'rgba(222, 179, 101, 0.12)',
  blue: '#78A1C4',
  blueBright: '#8BB4D6',
  blueSoft: 'rgba(120, 161, 196, 0.15)',
  danger: '#E59A8D',
  dangerSoft: 'rgba(124, 55, 48, 0.13)',
  success: '#75C58A',
  white: '#FFFFFF',
  black: '#000000',
} as const

export const spacing = { xxs: 4, xs: 7, sm: 9, md: 12, lg: 14, xl: 18, xxl: 24 } as const

/** `pill` is larger than any control, which makes its ends round. */
export const radii = { sm: 10, md: 13, lg: 16, xl: 18, xxl: 20, pill: 999 } as const

export const typography = { title: 22, section: 15, cardTitle: 16, body: 13, meta: 11, tiny: 10 } as const
