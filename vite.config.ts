/// <reference types="vitest/config" />
import { VantResolver } from '@vant/auto-import-resolver'
import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vite'

export default defineConfig({
  plugins: [vue(), components({ dirs: [], dts: 'src/kit.d.ts', resolvers: [VantResolver()] })],
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  build: { outDir: 'dist/app', target: 'es2022' },
  server: { proxy: { '/api': `http://localhost:${process.env.PORT ?? 8080}` } },
  test: { include: ['{src,server,e2e}/**/*.test.ts'], setupFiles: ['./src/testing/browser.ts'] },
})
