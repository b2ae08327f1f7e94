import { defineComponent, h, type Component } from 'vue'
import type { TradeDefinition } from './definition'
import TradeBill from './TradeBill.vue'

/** Makes the page of a purchase or sales bill from its definition. */
export const tradeBill = (definition: TradeDefinition, page: Component = TradeBill) =>
  defineComponent(() => () => h(page, { definition }))
