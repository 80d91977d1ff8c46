import react from '@vitejs/plugin-react'
import { defineConfig } from 'electron-vite'
import type { Plugin } from 'vite'

/**
 * Scripts and workers come only from the application's own files. The terminal writes its own
 * styles, hence the inline ones.
 */
const CONTENT_SECURITY_POLICY = [
  "default-src 'none'",
  "script-src 'self'",
  "worker-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "font-src 'self' data:",
  "connect-src 'self'",
  "base-uri 'none'",
  "form-action 'none'",
].join('; ')

/** In builds only: the development server needs scripts of its own. */
function contentSecurityPolicy(): Plugin {
  return {
    name: 'content-security-policy',
    apply: 'build',
    transformIndexHtml: () => [
      {
        tag: 'meta',
        attrs: { 'http-equiv': 'Content-Security-Policy', content: CONTENT_SECURITY_POLICY },
        injectTo: 'head-prepend',
      },
    ],
  }
}

export default defineConfig({
  main: {
    build: {
      target: 'node20.19',
      // Optional and native ones are looked up when they are needed. All others have to be built in:
      // the packed application brings no packages along.
      externalizeDeps: { include: ['node-pty', 'vantrel-ax-tree'], exclude: ['picomatch'] },
      rolldownOptions: { input: 'src/main/index.ts' },
    },
  },
  preload: {
    build: {
      rolldownOptions: {
        input: 'src/preload/index.ts',
        // A sandboxed page can't load an ES module as its preload.
        output: { format: 'cjs', entryFileNames: '[name].cjs' },
      },
    },
  },
  renderer: {
    root: 'src/renderer',
    build: {
      target: 'chrome120',
      rolldownOptions: {
        // The local frame serves `frame.js` with the page; Electron loads its own preload.
        input: { index: 'src/renderer/index.html', frame: 'src/preload/local/index.ts' },
        output: {
          entryFileNames: ({ name }) => (name === 'frame' ? 'frame.js' : 'assets/[name]-[hash].js'),
        },
      },
    },
    plugins: [react(), contentSecurityPolicy()],
  },
})
