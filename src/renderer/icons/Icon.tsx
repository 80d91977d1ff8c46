// Line drawings on a grid of 16, all in one weight and in the colour of the text around them.
const SHAPES = {
  account: 'M8 8.5a2.75 2.75 0 1 0 0-5.5 2.75 2.75 0 0 0 0 5.5ZM3 13.5c.5-2 2.4-3 5-3s4.5 1 5 3',
  alert: 'M8 2.5 14 13H2L8 2.5ZM8 6.5v3M8 11.25v.01',
  analysis: 'M2.5 13.5h11M4.5 13.5V9M8 13.5V3M11.5 13.5V6',
  back: 'M10 3.5 5.5 8l4.5 4.5',
  branch:
    'M5 10.5v-5M5 5.5a1.5 1.5 0 1 0 0-3 1.5 1.5 0 0 0 0 3ZM5 13.5a1.5 1.5 0 1 0 0-3 1.5 1.5 0 0 0 0 3ZM11 7a1.5 1.5 0 1 0 0-3 1.5 1.5 0 0 0 0 3ZM11 7c0 2.5-3 2-6 3.5',
  browser: 'M2.5 4.5a1 1 0 0 1 1-1h9a1 1 0 0 1 1 1v7a1 1 0 0 1-1 1h-9a1 1 0 0 1-1-1v-7ZM2.5 6.5h11',
  changes: 'M5 2.5v6M2 5.5h6M9 12.5h5',
  chat: 'M3.5 3.5h9a1 1 0 0 1 1 1v5.5a1 1 0 0 1-1 1H8l-3 2.5V11H3.5a1 1 0 0 1-1-1V4.5a1 1 0 0 1 1-1Z',
  check: 'm3.5 8.5 3 3 6-7',
  clip: 'm13 7.5-5.4 5.4a3.1 3.1 0 0 1-4.4-4.4l5.7-5.7a2.1 2.1 0 0 1 3 3L6.3 11.4a1 1 0 0 1-1.5-1.5l4.9-4.9',
  clock: 'M8 13.5a5.5 5.5 0 1 0 0-11 5.5 5.5 0 0 0 0 11ZM8 5v3.25l2 1.25',
  close: 'm4 4 8 8M12 4l-8 8',
  copy: 'M6 5.5h6.5a1 1 0 0 1 1 1V12a1 1 0 0 1-1 1H6.5a1 1 0 0 1-1-1V6M3.5 10.5a1 1 0 0 1-1-1v-6a1 1 0 0 1 1-1h6a1 1 0 0 1 1 1',
  down: 'm3.5 6 4.5 4.5L12.5 6',
  external: 'M6.5 3.5h-3v9h9v-3M9.5 3h3.5v3.5M13 3 7.5 8.5',
  file: 'M9 2.5H4.5a1 1 0 0 0-1 1v9a1 1 0 0 0 1 1h7a1 1 0 0 0 1-1V6L9 2.5ZM9 2.5V6h3.5',
  folder:
    'M2 5.9V4a1 1 0 0 1 1-1h3.25L7.5 4.4H13a1 1 0 0 1 1 1v.5M2 5.9h12v6.5a1 1 0 0 1-1 1H3a1 1 0 0 1-1-1V5.9Z',
  handoff: 'M7 3.5H4a1 1 0 0 0-1 1V12a1 1 0 0 0 1 1h7.5a1 1 0 0 0 1-1V9M9.5 2.5h4v4M13.5 2.5l-6 6',
  info: 'M8 13.5a5.5 5.5 0 1 0 0-11 5.5 5.5 0 0 0 0 11ZM8 7.5V11M8 5.25v.01',
  leave: 'M13 8H3M7.5 3.5 3 8l4.5 4.5',
  mail: 'M3.5 3.5h9a1 1 0 0 1 1 1v7a1 1 0 0 1-1 1h-9a1 1 0 0 1-1-1v-7a1 1 0 0 1 1-1ZM3 4.5l5 4 5-4',
  more: 'M3.5 8v.01M8 8v.01M12.5 8v.01',
  narrow: 'M13.4 6.4h-4v-4M9.4 6.4l4.3-4.3M2.6 9.6h4v4M6.6 9.6l-4.3 4.3',
  parallel: 'M3.5 2.5v11M3.5 4.5h3a2 2 0 0 1 2 2V7M3.5 11.5h3a2 2 0 0 0 2-2V9M11 8h2.5',
  pencil: 'm3 13 .75-3L10.5 3.25a1 1 0 0 1 1.5 0l.75.75a1 1 0 0 1 0 1.5L6 12.25 3 13ZM9.5 4.5l2 2',
  play: 'M5 3.5 12 8l-7 4.5v-9Z',
  plus: 'M8 3.5v9M3.5 8h9',
  reaccount:
    'M13 6.75A5.2 5.2 0 0 0 3.3 5.5M3 2.75V5.5h2.75M3 9.25a5.2 5.2 0 0 0 9.7 1.25M13 13.25V10.5h-2.75M8 9.25a1.25 1.25 0 1 0 0-2.5 1.25 1.25 0 0 0 0 2.5Z',
  refresh: 'M13 8a5 5 0 1 1-1.5-3.5L13 6M13 2.75V6H9.75',
  right: 'M6 3.5 10.5 8 6 12.5',
  search: 'M7 11.5a4.5 4.5 0 1 0 0-9 4.5 4.5 0 0 0 0 9ZM10.25 10.25l3.25 3.25',
  send: 'M13.5 2.5 2.5 6.75 7 9l2.25 4.5 4.25-11ZM13.5 2.5 7 9',
  settings:
    'M8 12a4 4 0 1 0 0-8 4 4 0 0 0 0 8ZM8 4V2.25M8 12v1.75M4 8H2.25M12 8h1.75M5.2 5.2 3.9 3.9M10.8 10.8l1.3 1.3M5.2 10.8l-1.3 1.3M10.8 5.2l1.3-1.3M8 8v.01',
  stop: 'M4.5 4.5h7v7h-7v-7Z',
  subSession:
    'M3.5 2.5h9a1 1 0 0 1 1 1v5.25a1 1 0 0 1-1 1h-9a1 1 0 0 1-1-1V3.5a1 1 0 0 1 1-1ZM8 9.75v1.5M5.5 13.75 8 11.25l2.5 2.5',
  terminal:
    'M3.5 3h9a1 1 0 0 1 1 1v8a1 1 0 0 1-1 1h-9a1 1 0 0 1-1-1V4a1 1 0 0 1 1-1ZM5 6l2 2-2 2M8.5 10.5H11',
  trash:
    'M3 4.5h10M6.5 4.5v-1a1 1 0 0 1 1-1h1a1 1 0 0 1 1 1v1M4.5 4.5l.5 8a1 1 0 0 0 1 1h4a1 1 0 0 0 1-1l.5-8M7 7.25v3.5M9 7.25v3.5',
  up: 'M3.5 10 8 5.5l4.5 4.5',
  widen: 'M9.6 2.4h4v4M13.6 2.4 9.3 6.7M6.4 13.6h-4v-4M2.4 13.6l4.3-4.3',
  workBoard: 'M2.5 3h3v10h-3V3ZM6.5 3h3v6h-3V3ZM10.5 3h3v8h-3V3Z',
} as const

export type IconName = keyof typeof SHAPES

interface IconProps {
  name: IconName
  className?: string
  size?: number
}

/** Says nothing by itself: whatever holds it alone needs an `aria-label`. */
export function Icon({ name, className, size = 16 }: IconProps) {
  return (
    <svg
      className={className}
      width={size}
      height={size}
      viewBox="0 0 16 16"
      fill="none"
      stroke="currentColor"
      strokeWidth="1.6"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      <path d={SHAPES[name]} />
    </svg>
  )
}

export const ICON_NAMES = Object.keys(SHAPES) as IconName[]
