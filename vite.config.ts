/// <reference types="vitest/config" />
import { VantResolver } from '@vant/auto-import-resolver'
import vue from '@vitejs/plugin-vue'
import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import components from 'unplugin-vue-components/vite'
import { defineConfig, type Plugin } from 'vite'
import { alias } from './scripts/alias.mjs'
import { filesOf, pages } from './src/pages.ts'

/** Fails the build if a page of src/pages.ts has no file, or if a file in src/pages is neither a page nor imported. */
const checkPageFiles: Plugin = {
  name: 'check page files',
  apply: 'build',
  buildStart() {
    const missing = [...pages.keys()].filter((path) => !filesOf(path).some((file) => existsSync(`src/${file}`)))
    if (missing.length) this.error(`These pages have no file: ${missing.join(', ')}`)
  },
  buildEnd() {
    const files = [...pages.keys()].flatMap(filesOf).map((file) => resolve('src', file))
    const unused = [...this.getModuleIds()].filter(
      (id) => id.startsWith(resolve('src/pages/')) && !files.includes(id) && !this.getModuleInfo(id)!.importers.length,
    )
    if (unused.length) this.error(`These files are no page of src/pages.ts: ${unused.join(', ')}`)
  },
}

/** Leaves out the icon font of Vant. Its popups would load it (27 kB), but the application shows none of its icons. */
const withoutIconFont: Plugin = {
  name: 'icon font',
  enforce: 'pre',
  load: (file) => (file.endsWith('/vant/es/icon/index.css') ? '' : null),
}

/** The subject of a page or feature. All code of one subject is bundled into one file. */
const subjectOf = (file: string) => /\/src\/(?:pages|features)\/([^/]+)\//.exec(file)?.[1]

const longestTests = 'server/bills/sameBooks.test.ts'
const browserWorkers = 4

export default defineConfig({
  plugins: [
    vue({ features: { optionsAPI: false } }),
    components({ dirs: [], dts: false, resolvers: [VantResolver()] }),
    withoutIconFont,
    checkPageFiles,
  ],
  resolve: { alias },
  build: {
    outDir: 'dist/app',
    // Some of the supported browsers lack static blocks in classes, which are part of ES2022.
    target: 'es2021',
    // One style sheet for all pages. With several, the order in which pages are opened would decide which rule wins.
    cssCodeSplit: false,
    rolldownOptions: {
      // jsPDF imports these to render HTML, which the application never does.
      external: ['html2canvas', 'canvg'],
      output: {
        // On a slow connection each request is expensive, so the code that users need first is in a few large files.
        codeSplitting: {
          groups: [
            { name: 'start', tags: ['$initial'] },
            { name: 'signIn', test: /\/pages\/login\/login\./ },
            { name: 'firstPage', test: /\/pages\/home\/home\./ },
            { name: 'firstBill', test: /\/pages\/salesBills\/salesDelivery\// },
            { name: 'shared', test: /\/(src|rules)\/|vant|lucide/, minShareCount: 2 },
            { name: subjectOf, debugName: 'subjects' },
          ],
        },
      },
    },
  },
  server: { proxy: { '/api': `http://localhost:${process.env.PORT ?? 8080}` } },
  test: {
    projects: [
      {
        extends: true,
        test: {
          name: 'code',
          include: ['{rules,src,server}/**/*.test.ts'],
          exclude: [longestTests],
          setupFiles: ['./src/testing/browser.ts'],
          testTimeout: 60_000,
          server: { deps: { inline: ['vant'] } },
        },
      },
      {
        extends: true,
        // They take as long as all others in the first group together, which would keep most processors waiting.
        test: {
          name: 'books',
          include: [longestTests],
          setupFiles: ['./src/testing/browser.ts'],
          testTimeout: 60_000,
          server: { deps: { inline: ['vant'] } },
          maxWorkers: browserWorkers,
          sequence: { groupOrder: 1 },
        },
      },
      {
        extends: true,
        // Each test file starts its own browser and server, and a browser uses several processors.
        test: {
          name: 'browser',
          setupFiles: ['./src/testing/browser.ts'],
          include: ['e2e/**/*.test.ts'],
          // The phones are where the business is.
          env: { TZ: 'Asia/Shanghai' },
          globalSetup: './e2e/sample.ts',
          maxWorkers: browserWorkers,
          expect: { poll: { timeout: 15_000 } },
          testTimeout: 90_000,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
