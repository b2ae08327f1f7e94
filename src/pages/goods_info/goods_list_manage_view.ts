export { default } from './goods_list_manage.vue'
