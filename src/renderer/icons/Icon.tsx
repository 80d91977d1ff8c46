// Line drawings on a grid of 16, all in one weight and in the colour of the text around them.
const SHAPES = {
  account: 'M8 8.5a2.75 2.75 0 1 0 0-5.5 2.75 2.75 0 0 0 0 5.5ZM3 13.5c.5-2 2.4-3 5-3s4.5 1 5 3',
  alert: 'M8 2.5 14 13H2L8 2.5ZM8 6.5v3M8 11.25v.01',
  analysis: 'M3 13V8.5M6.5 13V3.5M10 13V6M13.5 13v-3',
  back: 'M10 3.5 5.5 8l4.5 4.5',
  branch:
    'M5 10.5v-5M5 5.5a1.5 1.5 0 1 0 0-3 1.5 1.5 0 0 0 0 3ZM5 13.5a1.5 1.5 0 1 0 0-3 1.5 1.5 0 0 0 0 3ZM11 7a1.5 1.5 0 1 0 0-3 1.5 1.5 0 0 0 0 3ZM11 7c0 2.5-3 2-6 3.5',
  browser: 'M2.5 4.5a1 1 0 0 1 1-1h9a1 1 0 0 1 1 1v7a1 1 0 0 1-1 1h-9a1 1 0 0 1-1-1v-7ZM2.5 6.5h11',
  chat: 'M3.5 3.5h9a1 1 0 0 1 1 1v5.5a1 1 0 0 1-1 1H8l-3 2.5V11H3.5a1 1 0 0 1-1-1V4.5a1 1 0 0 1 1-1Z',
  check: 'm3.5 8.5 3 3 6-7',
  clock: 'M8 13.5a5.5 5.5 0 1 0 0-11 5.5 5.5 0 0 0 0 11ZM8 5v3.25l2 1.25',
  close: 'm4 4 8 8M12 4l-8 8',
  copy: 'M6 5.5h6.5a1 1 0 0 1 1 1V12a1 1 0 0 1-1 1H6.5a1 1 0 0 1-1-1V6M3.5 10.5a1 1 0 0 1-1-1v-6a1 1 0 0 1 1-1h6a1 1 0 0 1 1 1',
  down: 'm3.5 6 4.5 4.5L12.5 6',
  external: 'M6.5 3.5h-3v9h9v-3M9.5 3h3.5v3.5M13 3 7.5 8.5',
  file: 'M9 2.5H4.5a1 1 0 0 0-1 1v9a1 1 0 0 0 1 1h7a1 1 0 0 0 1-1V6L9 2.5ZM9 2.5V6h3.5',
  folder: 'M2.5 12V4.5a1 1 0 0 1 1-1h3L8 5h4.5a1 1 0 0 1 1 1v6a1 1 0 0 1-1 1h-9a1 1 0 0 1-1-1Z',
  info: 'M8 13.5a5.5 5.5 0 1 0 0-11 5.5 5.5 0 0 0 0 11ZM8 7.5V11M8 5.25v.01',
  mail: 'M3.5 3.5h9a1 1 0 0 1 1 1v7a1 1 0 0 1-1 1h-9a1 1 0 0 1-1-1v-7a1 1 0 0 1 1-1ZM3 4.5l5 4 5-4',
  more: 'M3.5 8v.01M8 8v.01M12.5 8v.01',
  narrow: 'M13 3 9.5 6.5M9.5 3.5v3h3M3 13l3.5-3.5M6.5 12.5v-3h-3',
  parallel: 'M4.5 3v10M8 5v8M11.5 7v6',
  pencil: 'm3 13 .75-3L10.5 3.25a1 1 0 0 1 1.5 0l.75.75a1 1 0 0 1 0 1.5L6 12.25 3 13ZM9.5 4.5l2 2',
  play: 'M5 3.5 12 8l-7 4.5v-9Z',
  plus: 'M8 3.5v9M3.5 8h9',
  refresh: 'M13 8a5 5 0 1 1-1.5-3.5L13 6M13 2.75V6H9.75',
  right: 'M6 3.5 10.5 8 6 12.5',
  search: 'M7 11.5a4.5 4.5 0 1 0 0-9 4.5 4.5 0 0 0 0 9ZM10.25 10.25l3.25 3.25',
  send: 'M8 13V3M3.5 7.5 8 3l4.5 4.5',
  settings:
    'M2.5 5h6M12 5h1.5M2.5 11H4M7.5 11h6M10.25 6.75a1.75 1.75 0 1 0 0-3.5 1.75 1.75 0 0 0 0 3.5ZM5.75 12.75a1.75 1.75 0 1 0 0-3.5 1.75 1.75 0 0 0 0 3.5Z',
  stop: 'M4.5 4.5h7v7h-7v-7Z',
  terminal: 'm3 4.5 3.5 3.5L3 11.5M8.5 12H13',
  trash:
    'M3 4.5h10M6.5 4.5v-1a1 1 0 0 1 1-1h1a1 1 0 0 1 1 1v1M4.5 4.5l.5 8a1 1 0 0 0 1 1h4a1 1 0 0 0 1-1l.5-8',
  up: 'M3.5 10 8 5.5l4.5 4.5',
  widen: 'M9.5 6.5 13 3M10 3h3v3M6.5 9.5 3 13M6 13H3v-3',
} as const

export type IconName = keyof typeof SHAPES

/** Says nothing by itself: whatever holds it alone needs an `aria-label`. */
export function Icon({ name, className }: { name: IconName; className?: string }) {
  return (
    <svg
      className={className}
      width="16"
      height="16"
      viewBox="0 0 16 16"
      fill="none"
      stroke="currentColor"
      strokeWidth="1.4"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      <path d={SHAPES[name]} />
    </svg>
  )
}

export const ICON_NAMES = Object.keys(SHAPES) as IconName[]
