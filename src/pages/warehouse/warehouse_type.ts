/*
 * Exports the category tree page for the types of warehouses.
 */
import { categoryTree } from '@/features/record/pages'
import { warehouseTypes } from '@/features/record/warehouses'

export default categoryTree(warehouseTypes)
