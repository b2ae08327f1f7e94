import { collection } from '../core/collection'

/** Why goods come in (1) or go out (2) when nothing is bought or sold. */
export const otherTypes = collection<{ description: string; type: number }>('other_type', ['type', 'description'])
