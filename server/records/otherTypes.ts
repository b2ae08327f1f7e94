import { collection } from '../core/collection'

/** The types of other inbound (1) and outbound (2) bills. They say why goods move without a purchase or sale. */
export const otherTypes = collection<{ description: string; type: number }>('other_type', ['type', 'description'])
