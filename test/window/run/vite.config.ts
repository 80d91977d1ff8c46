import { resolve } from 'node:path'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

/** The gallery's own: nothing of it is part of the application. */
export default defineConfig({
  root: resolve(import.meta.dirname, '..'),
  cacheDir: resolve(import.meta.dirname, '../../../.cache/gallery'),
  plugins: [react()],
  build: { target: 'chrome120', minify: false, modulePreload: false },
  server: { open: false },
})
