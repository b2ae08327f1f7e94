export { default } from './wanglai_company.vue'
