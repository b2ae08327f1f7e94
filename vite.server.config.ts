import { defineConfig, mergeConfig } from 'vite'
import application from './vite.config.ts'

export default mergeConfig(
  application,
  defineConfig({
    publicDir: false,
    build: {
      ssr: 'server/main.ts',
      outDir: 'dist/server',
      target: 'node20',
      rollupOptions: { output: { entryFileNames: 'main.js' } },
    },
  }),
)
