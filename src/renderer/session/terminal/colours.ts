/** Those of the default theme, for one that leaves some out. */
const ANSI_FALLBACK = {
  background: '#26262b',
  foreground: '#b0b0b8',
  cursor: '#ededef',
  cursorAccent: '#000000',
  selectionBackground: '#3e3e45',
  black: '#3f4451',
  red: '#e06c75',
  green: '#98c379',
  yellow: '#e5c07b',
  blue: '#61afef',
  magenta: '#c678dd',
  cyan: '#56b6c2',
  white: '#abb2bf',
  brightBlack: '#8a90a0',
  brightRed: '#ff616e',
  brightGreen: '#a5e075',
  brightYellow: '#f0a45d',
  brightBlue: '#4dc4ff',
  brightMagenta: '#de73ff',
  brightCyan: '#4cd1e0',
  brightWhite: '#d7dae0',
}

const FONT_FALLBACK = "'JetBrains Mono', ui-monospace, SFMono-Regular, Menlo, monospace"

type Colours = typeof ANSI_FALLBACK

/** The terminal paints by itself, and has to be told what the page's styles say. */
export function readTheme(root: HTMLElement): Colours {
  const theme = Object.entries(ANSI_FALLBACK).map(([key, fallback]) => {
    const name = key.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)
    return [key, readStyle(root, `--ansi-${name}`) || fallback]
  })
  return Object.fromEntries(theme) as Colours
}

export function readFontFamily(root: HTMLElement): string {
  return readStyle(root, '--mono') || FONT_FALLBACK
}

/** Below this contrast the terminal changes the lightness of a text; at 1 it never does. */
export function readMinContrast(root: HTMLElement): number {
  return Math.max(1, Number.parseFloat(readStyle(root, '--terminal-min-contrast')) || 1)
}

function readStyle(root: HTMLElement, name: string): string {
  return getComputedStyle(root).getPropertyValue(name).trim()
}

/** Tells one look of the page from another. */
export function themeKey({ dataset }: HTMLElement): string {
  return `${dataset.ui ?? ''}/${dataset.theme ?? ''}`
}
