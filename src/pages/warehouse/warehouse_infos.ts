/*
 * Exports the page that shows one warehouse, from its definition.
 */
import { recordView } from '@/common/record/pages'
import { warehouses } from '@/common/record/warehouses'

export default recordView(warehouses)
