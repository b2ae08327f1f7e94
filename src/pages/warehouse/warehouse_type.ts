import { categoryTree } from '@/common/record/pages'
import { warehouseTypes } from '@/common/record/warehouses'

export default categoryTree(warehouseTypes)
