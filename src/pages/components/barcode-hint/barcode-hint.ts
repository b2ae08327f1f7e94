export { default } from '@/features/goods/barcode-hint.vue'
