/*
 * Keeps the carriers and builds their routes from a description, kind, that masterRoutes turns
 * into handlers. One more path for switching carriers on and off is tied to the setState route.
 */
import { collection } from '../collection'
import { alsoAs, masterRoutes, type Master, type MasterKind } from '../masters'

/** The companies that carry goods, and collect money for the business. */

export const carriers = collection<Master>(
  'carrier',
  ['hmxAccountBookId,expressStatus', 'hmxAccountBookId,expressName'],
  ['expressName', 'expressAbbreviation', 'pinyinCode', 'expressAddress', 'userName'],
)

const kind: MasterKind = {
  title: '公司',
  menu: '物流信息',
  path: '/hmxExpress/hmxExpress',
  records: carriers,
  name: 'expressName',
  unique: [{ field: 'expressName', label: '公司名称', unless: 'allow_company_express_storehouse_name_repeat' }],
  filters: [],
  state: { field: 'expressStatus', on: '0', off: '1' },
  // With || an empty text becomes '0' too, not just a missing figure.
  figures: ({ startCollectPrice, startPayPrice }) => ({
    allCollectPrice: startCollectPrice || '0',
    allPayPrice: startPayPrice || '0',
  }),
}

const { path } = kind

export default alsoAs(masterRoutes(kind), { [`GET ${path}/enableOrDisableBatch`]: `ANY ${path}/setState` })
