/*
 * Exports a warehouse editor page, built from the shared warehouse definition.
 */
import { recordEditor } from '@/features/record/pages'
import { warehouses } from '@/features/record/warehouses'

export default recordEditor(warehouses)
