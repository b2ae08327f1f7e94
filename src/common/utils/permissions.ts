import type { Menu } from '@rules/menus'
import { showToast } from '@/platform/dialogs'
import { navigateTo } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { delays } from '@/platform/timing'

/** The permissions of the user in the current account book. */

export type PermissionMap = Record<string, string[]>

/** The operation codes that allow viewing a menu. One of them is enough. */
const openingCodes = new Set([
  'view',
  'kckqtrdj',
  'pcadb',
  'ckgys',
  'zkckbbmkh',
  'bldj',
  'dymbsz',
  'djkdcdy',
  'zkckbbmdj',
  'tdfl',
  'ckkh',
  'dzhhc',
])

/** Stores the permissions of the user, and the menus that he may view with them. */
export function storePermissions(permissions: PermissionMap | null): void {
  const menus = Object.entries(permissions ?? {})
  const viewable = menus.filter(([, codes]) => codes?.some((code) => openingCodes.has(code))).map(([menu]) => menu)
  storage.set('userPermissions', permissions ?? {})
  storage.set('menuPermissions', viewable)
}

/** Each flag with the operation codes that grant it. */
const grants = {
  XinZeng: ['enter'],
  LuRu: ['enter'],
  XiuGai: ['edit'],
  ShanChu: ['cancel', 'delete'],
  ZuoFei: ['cancel'],
  ShenHe: ['verify'],
  FanShen: ['de-approval'],
  HongChong: ['red-flush'],
  DaYin: ['print'],
  FenXiang: ['share'],
  DaoRu: ['import'],
  DaoChu: ['export'],
  WanCheng: ['complete'],
  ZhongZhi: ['stop'],
  YuShen: ['pre-verify'],
  SunYiDan: ['profitloss'],
  FinalConfirm: ['final-confirm'],
  ChongSuan: ['store-recalcul'],
  XuNiKuCun: ['vir-store-set'],
  ZiDingYiFuZhuHeSuan: ['assist_custom'],
  QiYongWaiBiHeSuan: ['enableForeignCurrency'],
}
export type Permissions = Record<keyof typeof grants, boolean>

/** The permissions of the user for the bills or records of a menu. */
export function handlePermissions(menu?: Menu): Permissions {
  const codes = storage.get<PermissionMap>('userPermissions')?.[menu ?? ''] ?? []
  const flags = Object.entries(grants).map(([flag, granting]) => [flag, granting.some((code) => codes.includes(code))])
  return Object.fromEntries(flags)
}

/** Entries that have another name in the permissions. */
const menuNames = {
  价格优先级: '价格优先级设置',
  '开账/反开账': '期初开账/反开账',
  期初账户: '期初账户余额',
  账户信息: '银行账户',
} satisfies Record<string, Menu>
type MenuName = Menu | keyof typeof menuNames

export const handlePagePermissions = (menu: MenuName) =>
  (storage.get<string[]>('menuPermissions') ?? []).includes(
    menu in menuNames ? menuNames[menu as keyof typeof menuNames] : menu,
  )

/** Whether the user may see costs, and also purchase prices and profits, from which costs can be worked out. */
export const seesCosts = () => handlePagePermissions('查看商品成本价及经营数据')

const leadersOnly = ['系统重置', '系统恢复']

/** The title of an entry on the applications page. Most have the name of their permission menu. */
export type ApplicationTitle = MenuName | '账套管理'

/** Whether the user may open an entry on the applications page. Everybody may open the list of account books. */
export function mayOpenApplication(title: ApplicationTitle): boolean {
  if (title === '账套管理') return true
  if (leadersOnly.includes(title) && Number(storage.get('isLeader')) !== 1) return false
  return handlePagePermissions(title)
}

export function yingyongNavTo({ title, path }: { title: ApplicationTitle; path: string }): void {
  if (mayOpenApplication(title)) navigateTo(path)
  else showToast('没有权限！', delays.noticeToast)
}
