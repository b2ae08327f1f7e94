import { latestOnly } from '@/common/http/latest'
import { isStopped, partnerState } from '@rules/states'
import { getAction } from '@/common/http/interface'
import { useRetry } from '@/common/http/retry'
import { storage } from '@/platform/storage'
import { computed, shallowRef, toValue, type MaybeRefOrGetter } from 'vue'
import { showText } from './toast'

/** The warehouses for bills, and checks whether the partner and the warehouses of a bill are still in use. */

/** The path that lists all warehouses. */
export const warehouseList = '/hmxStorehouse/hmxStorehouse/queryListByPole'

interface Warehouse {
  id: string
  storehouseName: string
  isDefault?: number | string
  /** True if the warehouse is in use and the user may work in it. */
  status?: boolean
  /** True if the user may work in the warehouse, even if it is stopped. */
  isOwn?: boolean
}

export interface WarehouseOption extends Warehouse {
  value: string
  text: string
  disable: boolean
}

interface Partner {
  id: string
  status?: number | string
}

type Id = number | string | null | undefined
type WarehouseField = 'hmxStorehouseId' | 'hmxRStorehouseId' | 'hmxOutStorehouseId' | 'hmxCStorehouseId'
type BillParties = { [field in WarehouseField | 'hmxCompanyId' | 'companyId']?: Id }

export const warehouseOptions = (warehouses: Warehouse[]): WarehouseOption[] =>
  warehouses.map((warehouse) => ({
    ...warehouse,
    value: warehouse.id,
    text: warehouse.storehouseName,
    disable: !warehouse.status,
  }))

/** The last warehouse that is marked as default. Without a mark, the only warehouse that the user can choose. */
export function defaultWarehouse(options: WarehouseOption[]): WarehouseOption | undefined {
  const open = options.filter(({ disable }) => !disable)
  const marked = open.filter(({ isDefault }) => Number(isDefault) === 1).at(-1)
  return marked ?? (open.length === 1 ? open[0] : undefined)
}

const withId = <T extends { id: string }>(list: T[], id: unknown) =>
  list.find((entry) => String(entry.id) === String(id))

const isOpen = (options: WarehouseOption[], id: Id) => !id || withId(options, id)?.disable === false

/** The partner as the list on the phone has him. */
export const knownPartner = (id: unknown) => withId(storage.get<Partner[]>('WLDW') ?? [], id)

/** Whether the partner of the bill is in use. One that is missing in the list on the phone counts as stopped. */
export function hasCompany(bill: BillParties): boolean {
  const id = bill.hmxCompanyId || bill.companyId
  return !id || !isStopped(partnerState, knownPartner(id))
}

export const hasInStorehouse = (bill: BillParties, options: WarehouseOption[]): boolean =>
  isOpen(options, bill.hmxStorehouseId || bill.hmxRStorehouseId)

export const hasOutStorehouse = (bill: BillParties, options: WarehouseOption[]): boolean =>
  isOpen(options, bill.hmxOutStorehouseId || bill.hmxCStorehouseId)

/** Loads the warehouses for the bill on a page, and checks whether its partner and warehouses are in use. */
export function useWarehouses(billData: MaybeRefOrGetter<BillParties>) {
  const ckOptions = shallowRef<WarehouseOption[]>([])
  const withRetry = useRetry()
  const latest = latestOnly()

  async function load(isOffered: (option: WarehouseOption) => boolean, fields: WarehouseField[]) {
    const before = { ...toValue(billData) }
    const reply = await latest(withRetry(() => getAction<Warehouse[] | null>(warehouseList, {})))
    if (!reply) return
    const { code, message, result } = reply
    if (code !== 200) showText(message)
    ckOptions.value = code === 200 ? warehouseOptions(result ?? []).filter(isOffered) : []
    const preselected = defaultWarehouse(ckOptions.value)
    if (!preselected) return
    const bill = toValue(billData)
    // A warehouse that the user has chosen while the list was loading is kept.
    for (const field of fields) if (bill[field] === before[field]) bill[field] = preselected.id
  }

  const company = computed(() => hasCompany(toValue(billData)))
  const inStorehouse = computed(() => hasInStorehouse(toValue(billData), ckOptions.value))
  const outStorehouse = computed(() => hasOutStorehouse(toValue(billData), ckOptions.value))

  return {
    ckOptions,

    /** Loads all warehouses, with stopped ones disabled, and sets the default one in the given fields of the bill. */
    getWarehouseDataForBill: (...fields: WarehouseField[]) => load(() => true, fields),

    /** Loads the warehouses in use, and sets the default one in the given fields of the bill. */
    getWarehouseData: (...fields: WarehouseField[]) => load(({ disable }) => !disable, fields),

    hasCompany: company,
    hasInStorehouse: inStorehouse,
    hasOutStorehouse: outStorehouse,
    hasInCompany: computed(() => company.value && inStorehouse.value),
    hasOutCompany: computed(() => company.value && outStorehouse.value),
    hasInOutCompany: computed(() => company.value && inStorehouse.value && outStorehouse.value),
    hasInOutStore: computed(() => inStorehouse.value && outStorehouse.value),
  }
}
