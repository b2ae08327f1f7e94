import { defineConfig, mergeConfig } from 'vite'
import application from './vite.config.ts'

export default mergeConfig(
  application,
  defineConfig({
    publicDir: false,
    build: {
      ssr: true,
      outDir: 'dist/server',
      target: 'node20',
      rolldownOptions: {
        input: {
          main: 'server/main.ts',
          longRequestWorker: 'server/longRequestWorker.ts',
          pictureReader: 'server/services/orders/pictureReader.ts',
        },
        // All files are in one folder, because the server looks for the other programs beside itself.
        output: { entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js', codeSplitting: true },
      },
    },
  }),
)
