import { latestOnly } from '@/common/http/latest'
import { isStopped, partnerState } from '@rules/states'
import { getAction } from '@/common/http/interface'
import { useRetry } from '@/common/http/retry'
import { storage } from '@/platform/storage'
import { computed, shallowRef, toValue, type MaybeRefOrGetter } from 'vue'
import { showText } from './toast'

/** The warehouses that a bill may use, and whether it may still use its partner and its own ones. */

/** Where all of them are asked for. */
export const warehouseList = '/hmxStorehouse/hmxStorehouse/queryListByPole'

interface Warehouse {
  id: string
  storehouseName: string
  isDefault?: number | string
  /** In use, and open to the user. */
  status?: boolean
  /** The user would work in it if it were in use. */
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

/** Where several are marked, the last one counts; whoever may work in a single one has no other. */
export function defaultWarehouse(options: WarehouseOption[]): WarehouseOption | undefined {
  const open = options.filter(({ disable }) => !disable)
  const marked = open.filter(({ isDefault }) => Number(isDefault) === 1).at(-1)
  return marked ?? (open.length === 1 ? open[0] : undefined)
}

const withId = <T extends { id: string }>(list: T[], id: Id) => list.find((entry) => String(entry.id) === String(id))

const isOpen = (options: WarehouseOption[], id: Id) => !id || withId(options, id)?.disable === false

/** A partner that the phone's list of partners does not hold counts as out of use. */
export function hasCompany(bill: BillParties): boolean {
  const id = bill.hmxCompanyId || bill.companyId
  return !id || !isStopped(partnerState, withId(storage.get<Partner[]>('WLDW') ?? [], id))
}

export const hasInStorehouse = (bill: BillParties, options: WarehouseOption[]): boolean =>
  isOpen(options, bill.hmxStorehouseId || bill.hmxRStorehouseId)

export const hasOutStorehouse = (bill: BillParties, options: WarehouseOption[]): boolean =>
  isOpen(options, bill.hmxOutStorehouseId || bill.hmxCStorehouseId)

/** The warehouses for the bill on a page, and the checks that let it be saved and audited. */
export function useWarehouses(billData: MaybeRefOrGetter<BillParties>) {
  const ckOptions = shallowRef<WarehouseOption[]>([])
  const patiently = useRetry()
  const newest = latestOnly()

  async function load(offered: (option: WarehouseOption) => boolean, fields: WarehouseField[]) {
    const before = { ...toValue(billData) }
    const reply = await newest(patiently(() => getAction<Warehouse[] | null>(warehouseList, {})))
    if (!reply) return
    const { code, message, result } = reply
    if (code !== 200) showText(message)
    ckOptions.value = code === 200 ? warehouseOptions(result ?? []).filter(offered) : []
    const usual = defaultWarehouse(ckOptions.value)
    if (!usual) return
    const bill = toValue(billData)
    // What the user has chosen in the meantime stays.
    for (const field of fields) if (bill[field] === before[field]) bill[field] = usual.id
  }

  const company = computed(() => hasCompany(toValue(billData)))
  const inStorehouse = computed(() => hasInStorehouse(toValue(billData), ckOptions.value))
  const outStorehouse = computed(() => hasOutStorehouse(toValue(billData), ckOptions.value))

  return {
    ckOptions,

    /** Offers every warehouse, those out of use greyed; the named fields of the bill take the default one. */
    getWarehouseDataForBill: (...fields: WarehouseField[]) => load(() => true, fields),

    /** Offers the warehouses in use; the named fields of the bill take the default one. */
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
