/*
 * Defines the freight charge detail page through the shared helper.
 */
import { chargeDetails } from '@/features/report/families/logistics'

export default chargeDetails('物流运费统计表', '运费金额')
