import { getAction } from '@/common/http/interface'
import { knownPartner } from '@/common/utils/warehouses'
import type { Fields } from '@rules/print/cloudTemplate'

/**
 * Reads the partner of a bill that is printed or shared. Without a reply, takes what the phone knows of him, since nobody
 * would notice a paper without his name. Empty if the bill has no partner.
 */
export async function partnerOnPaper(id: unknown): Promise<Fields> {
  if (!id) return {}
  const reply = await getAction<Fields>('/hmxCompany/hmxCompany/queryById', { id }).catch(() => undefined)
  return { ...(reply?.success ? reply.result : knownPartner(id)) }
}
