import { defineComponent, h } from 'vue'
import TradeBill from './TradeBill.vue'
import type { BillDefinition } from './definition'

/** The page of a bill that buys or sells and needs nothing beyond its definition. */
export const tradeBill = (definition: BillDefinition) => defineComponent(() => () => h(TradeBill, { definition }))
