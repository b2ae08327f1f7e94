import { defineComponent, h, type Component } from 'vue'
import type { TradeDefinition } from './definition'
import TradeBill from './TradeBill.vue'

/** The page of a bill that buys or sells. */
export const tradeBill = (definition: TradeDefinition, page: Component = TradeBill) =>
  defineComponent(() => () => h(page, { definition }))
