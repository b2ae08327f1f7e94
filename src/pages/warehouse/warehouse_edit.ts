/*
 * Exports the record editor configured with the definition of warehouses.
 */
import { recordEditor } from '@/common/record/pages'
import { warehouses } from '@/common/record/warehouses'

export default recordEditor(warehouses)
