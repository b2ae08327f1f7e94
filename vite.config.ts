/// <reference types="vitest/config" />
import { VantResolver } from '@vant/auto-import-resolver'
import vue from '@vitejs/plugin-vue'
import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import components from 'unplugin-vue-components/vite'
import { defineConfig, type Plugin } from 'vite'
import { alias } from './scripts/alias.mjs'
import { filesOf, pages } from './src/pages.ts'

const everyPageHasItsFile: Plugin = {
  name: 'pages',
  apply: 'build',
  buildStart() {
    const missing = [...pages.keys()].filter((path) => !filesOf(path).some((file) => existsSync(`src/${file}`)))
    if (missing.length) this.error(`These pages have no file: ${missing.join(', ')}`)
  },
  buildEnd() {
    const files = [...pages.keys()].flatMap(filesOf).map((file) => resolve('src', file))
    const unopened = [...this.getModuleIds()].filter(
      (id) => id.startsWith(resolve('src/pages/')) && !files.includes(id) && !this.getModuleInfo(id)!.importers.length,
    )
    if (unopened.length) this.error(`These files are no page of src/pages.ts: ${unopened.join(', ')}`)
  },
}

/** Every popup of the component kit would bring the kit's icon font, 27 kB of which we show nothing. */
const withoutIconFont: Plugin = {
  name: 'icon font',
  enforce: 'pre',
  load: (file) => (file.endsWith('/vant/es/icon/index.css') ? '' : null),
}

/** The pages and features of one subject come in one file. */
const subjectOf = (file: string) => /\/src\/(?:pages|features)\/([^/]+)\//.exec(file)?.[1]

export default defineConfig({
  plugins: [
    vue({ features: { optionsAPI: false } }),
    components({ dirs: [], dts: false, resolvers: [VantResolver()] }),
    withoutIconFont,
    everyPageHasItsFile,
  ],
  resolve: { alias },
  build: {
    outDir: 'dist/app',
    // Phones that run all else of ES2022 know no static blocks in classes.
    target: 'es2021',
    // The order in which pages are opened must not decide which of two rules holds.
    cssCodeSplit: false,
    rolldownOptions: {
      // The PDF writer would load these to draw markup, which it is never given.
      external: ['html2canvas', 'canvg'],
      output: {
        // On a slow line each file costs more than its size. What the user meets first comes first, in few of them.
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
          setupFiles: ['./src/testing/browser.ts'],
          testTimeout: 60_000,
          server: { deps: { inline: ['vant'] } },
        },
      },
      {
        extends: true,
        // Each file has a browser and a server of its own, and a browser keeps several processors busy.
        test: {
          name: 'browser',
          setupFiles: ['./src/testing/browser.ts'],
          include: ['e2e/**/*.test.ts'],
          globalSetup: './e2e/sample.ts',
          maxWorkers: 3,
          expect: { poll: { timeout: 15_000 } },
          testTimeout: 90_000,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
