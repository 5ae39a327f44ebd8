import { fileURLToPath } from 'node:url'
import ui from '@nuxt/ui/vite'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'

export default defineConfig({
  base: process.env.DRAVOLINEX_BASE ?? '/',
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  plugins: [
    vue(),
    ui({
      colorMode: false,
      router: false,
      autoImport: false,
      components: { dirs: [], dts: '.nuxt-ui/components.d.ts' },
      icon: { clientBundle: { scan: true } },
    }),
  ],
  test: { include: ['{src,test,scripts}/**/*.test.ts'] },
})
