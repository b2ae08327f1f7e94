/*
 * Defines the handling fee detail page, with its own date column.
 */
import { chargeDetails } from '@/features/report/families/logistics'

export default chargeDetails('物流手续费统计表', '手续费金额', '单据日期 createOrderDate')
