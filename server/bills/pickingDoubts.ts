import { billTypes } from '@rules/bill/numbers'
import { callsOf } from '../ledger/links'
import { sumUnits } from '../ledger/units'
import {
  doubtAboutEqualCosts,
  doubtAboutOthersNamed,
  doubtAboutPickedAlone,
  doubtAboutRests,
  doubtAboutSeveralPlans,
  doubtAboutSharedMaterials,
  doubtAboutSubstitute,
  doubtAboutSubstituteLeft,
} from './checks'
import { basicUnits } from './moves'
import {
  areForWholePieces,
  costOf,
  differenceFromNeeds,
  isAsMuch,
  isService,
  mostThrift,
  mostWaste,
  needsOf,
  notableFor,
  numberIn,
  pickedOf,
  pickingsFor,
  productsOf,
  returnsTo,
  unitOf,
} from './pickedMaterials'
import type { ProductionBill, ProductionLine } from './productionLines'
import { bills, lineRowWithId, wasEndedByHand } from './store'
import { steadyCost } from './workInProduction'

/**
 * The questions before a picking or a return, where nobody can know later which of several products the materials are for. Who picks for
 * each product by itself gets exact costs.
 */

/** The plan of a product, or the picking of a returned material. */
const sourceOf = ({ callDocumentId }: ProductionLine) => lineRowWithId(callDocumentId)?.bill

/** The products of plans that a picking names, if its lines note what they need. */
const productsWithNeeds = (lines: ProductionLine[]) =>
  lines.filter(({ callDocumentId, needs }) => callDocumentId && needs)

/**
 * The products that a picking names, but may not be for: it has only a part of what their templates need, which makes no
 * whole pieces, and also names products without a template. The page proposes all open products of a plan, also to somebody
 * who takes the materials of a single one. `lines` note what the products need.
 */
function doubtfulProducts(lines: ProductionLine[]): ProductionLine[] {
  const products = productsWithNeeds(lines)
  const needs = products.map(needsOf)
  if (needs.every(({ size }) => size)) return []
  const materials = [...new Set(needs.flatMap((one) => [...one.keys()]))].map((goods) => {
    const [number, needed] = [pickedOf(lines, goods), sumUnits(needs, (one) => one.get(goods) ?? 0)]
    return { goods, number, needed, part: number / needed, value: number * costOf(goods) }
  })
  const picked = materials.filter(({ part }) => part > 0)
  const worthOfAll = sumUnits(materials, ({ goods, needed }) => needed * costOf(goods))
  const isTrifle = sumUnits(picked, ({ value }) => value) <= 0.01 * worthOfAll
  // Too much of some materials and nothing of others: these are rather for a product without a template.
  const worthOfMissing = sumUnits(materials, ({ goods, needed, part }) => (part ? 0 : needed * costOf(goods)))
  const isForOthers = worthOfMissing > 0.1 * worthOfAll && picked.some(({ part }) => part > mostWaste)
  if (isTrifle || (!isForOthers && picked.some(({ part }) => part >= mostThrift))) return []
  const named = products.map((line, index) => ({ pieces: basicUnits(line), needs: needs[index] }))
  if (!isForOthers && areForWholePieces(named, picked)) return []
  return products.filter((_, index) => picked.some(({ goods }) => needs[index].has(goods)))
}

/** Whether a former picking has named these products of a plan together. Then the user knows that they share its materials. */
function werePickedTogether(products: ProductionLine[]): boolean {
  const [first = [], ...others] = products.map(({ callDocumentId: id }) =>
    callsOf(lineRowWithId(id)?.bill ?? '', id, billTypes.picking)
      // Spare handles that were not fetched there have taken no part in it, so that nobody was asked.
      .filter(({ bill, line }) => !bills.line<ProductionLine>(bill, line)?.isResold)
      .map(({ bill }) => bill),
  )
  return first.some((picking) => others.every((pickings) => pickings.includes(picking)))
}

/** The goods that a picking names for several plans. */
function namedForPlans(products: ProductionLine[]): string[] {
  const plans = new Map<string, Set<string | undefined>>()
  for (const one of products) plans.set(one.goodsId, (plans.get(one.goodsId) ?? new Set()).add(sourceOf(one)))
  return [...plans].filter(([, { size }]) => size > 1).map(([goodsId]) => goodsId)
}

/**
 * The products that share a material with those of another plan, if a picking has it for fewer pieces than it names: each plan
 * would get a part of it.
 */
function sharedByPlans(lines: ProductionLine[]): string[] {
  const products = lines.filter(({ callDocumentId, needs }) => callDocumentId && needs?.length)
  const materials = [...new Set(products.flatMap(({ needs }) => needs!.map(([material]) => material)))]
  const neededOf = (material: string) => sumUnits(products, (one) => needsOf(one).get(material) ?? 0)
  const lackOf = (material: string) => neededOf(material) - pickedOf(lines, material)
  /** A whole roll of labels, whose rest comes back, tells nothing. */
  const isRoll = (material: string) => pickedOf(lines, material) > mostWaste * neededOf(material)
  /** Whether some pieces of a small order are missing, which are nearly nothing beside a large one. */
  const lacksPieces = (one: ProductionLine) =>
    needsOf(one).size > 1 &&
    // Hinges can be fetched after the boards.
    [...needsOf(one)].some(([material]) => lackOf(material) > 0 && pickedOf(lines, material)) &&
    [...needsOf(one)].every(
      ([material, need]) => isService(material) || isRoll(material) || lackOf(material) > (1 - mostThrift) * need,
    )
  /** A customer's own label takes the place of the usual one, which costs nearly nothing. */
  const isTrifle = (one: ProductionLine, material: string) => {
    const worthOf = ([goods, need]: [string, number]) => need * costOf(goods)
    const worth = worthOf([material, needsOf(one).get(material)!])
    return worth > 0 && worth < 0.05 * sumUnits([...needsOf(one)], worthOf)
  }
  const shared = materials.flatMap((material) => {
    const takers = products.filter((one) => needsOf(one).has(material) && !isTrifle(one, material))
    const part = pickedOf(lines, material) / neededOf(material)
    return new Set(takers.map(sourceOf)).size > 1 && part && (part < mostThrift || takers.some(lacksPieces))
      ? takers
      : []
  })
  return [...new Set(shared.map(({ goodsId }) => goodsId))]
}

/** How much of a material has come back of all pickings that name these lines of plans. */
function returnedBefore(planLines: string[]): (material: string) => number {
  const pickings = new Set(planLines.flatMap((line) => pickingsFor(line)?.map(({ bill }) => bill) ?? []))
  const returned = [...pickings].flatMap(returnsTo)
  return (material) => numberIn(returned, material)
}

/**
 * The products whose materials come back for whole pieces against a picking that has taken some of them for other plans, too. Then a
 * customer has cancelled them, or his whole plan, but all these plans would cost less.
 */
export function cancelledInPlans({ lines }: ProductionBill): string[] {
  const pickings = new Set(lines.flatMap((line) => sourceOf(line) ?? []))
  return [...pickings].flatMap((id) => {
    const returned = lines
      .filter((line) => sourceOf(line) === id)
      .map((line) => ({
        goods: line.goodsId,
        number: basicUnits(line),
        value: basicUnits(line) * costOf(line.goodsId),
      }))
    const picked = bills.get<ProductionBill>(id)!
    /** What its pieces need of this picking: boxes can have been fetched after the pens, and nobody brings back the thread of a bag. */
    function needsHere(line: ProductionLine) {
      const here = [...needsOf(line)].filter(([material]) => pickedOf(picked.lines, material))
      const worthOf = ([material, need]: [string, number]) => need * costOf(material)
      const isBack = (material: string) => returned.some(({ goods }) => goods === material)
      const notable = here.filter((one) => worthOf(one) > 0.05 * sumUnits(here, worthOf) || isBack(one[0]))
      // A single material can be a rest.
      const needs = [notable, here].find(({ length }) => length > 1)
      return needs ? new Map(needs) : needsOf(line)
    }
    const products = productsOf(picked)
      .filter((one) => one.callDocumentId)
      .map((line) => ({ line, plan: sourceOf(line), pieces: basicUnits(line), needs: needsHere(line) }))
    const ofPlans = [...new Set(products.map(({ plan }) => plan))].map((plan) =>
      products.filter((one) => one.plan === plan),
    )
    const neededBy = (those: typeof products, material: string) =>
      sumUnits(those, ({ needs }) => needs.get(material) ?? 0)
    /** What the picking had beyond its needs, such as the rest of a roll. It comes back with the cloth of the cancelled blinds. */
    const restOf = (material: string) => Math.max(0, pickedOf(picked.lines, material) - neededBy(products, material))
    const withoutRests = returned
      .map((one) => ({ ...one, number: one.number - restOf(one.goods) }))
      .filter(({ number }) => number > 0)
    function areBack(some: typeof products): boolean {
      const materials = [...new Set(some.flatMap(({ needs }) => [...needs.keys()]))]
      // A single material can be the rest of a roll.
      const isShared = products.some(
        ({ line, plan, needs }) =>
          plan !== some[0].plan &&
          (line.goodsId === some[0].line.goodsId ||
            (materials.length > 1 && materials.some((material) => needs.has(material)))),
      )
      const areForPieces = (back: typeof returned) =>
        materials.every((material) => back.some((one) => one.goods === material)) && areForWholePieces(some, back)
      if (!isShared || areForPieces(returned) || areForPieces(withoutRests)) return isShared
      // Profiles, glass and fittings of a window can have been fetched apart, and are never just what the template says.
      const former = returnedBefore(some.map(({ line }) => line.callDocumentId))
      const areBackWith = (numberOf: typeof former) =>
        materials.every((material) => {
          const parts = [0, restOf(material)].map((rest) => (numberOf(material) - rest) / neededBy(some, material))
          return parts.some((part) => part >= mostThrift && part <= 1 / mostThrift)
        })
      return materials.length > 1 && !areBackWith(former) && areBackWith((one) => former(one) + numberIn(returned, one))
    }
    /**
     * Whether much of nearly all its materials has come back: a table is cancelled with its chairs, and nobody cuts boards, or brings back
     * opened lacquer, just as the template says.
     */
    function isPartBack({ line }: (typeof products)[number]): boolean {
      const needs = [...needsOf(line)]
      const back = needs.filter(([material, need]) => numberIn(withoutRests, material) > (1 - mostThrift) * need)
      const worthOf = (those: typeof needs) => sumUnits(those, ([material, need]) => need * costOf(material))
      return ofPlans.length > 1 && back.length > 1 && worthOf(back) > mostThrift * worthOf(needs)
    }
    const whole = [...products.map((one) => [one]), ...ofPlans].filter(areBack).flat()
    const cancelled = whole.length ? whole : products.filter(isPartBack)
    // What was cancelled of a plan that has ended is left out of the costs of the others.
    if (cancelled.some(({ plan }) => plan && wasEndedByHand(bills.head(plan)!))) return []
    return cancelled.map(({ line }) => line.goodsId)
  })
}

/**
 * The products without a template that take what others, which have one, leave of their materials. Nobody knows what they need, so
 * only a picking of their own tells what they cost. Nothing is returned if the user was told so at a former picking.
 */
function takersOfRests(lines: ProductionLine[]): ProductionLine[] {
  const products = productsWithNeeds(lines)
  const takers = products.filter(({ needs }) => !needs!.length)
  return takers.length < products.length && !werePickedTogether(products) ? takers : []
}

const amountsOf = (lines: ProductionLine[]) => lines.map((line) => ({ goods: line.goodsId, number: basicUnits(line) }))

/** The products of a picking, if these are different ones that all have a template. */
function differentProducts(lines: ProductionLine[]): ProductionLine[] {
  const products = productsWithNeeds(lines)
  // Two customers can have ordered the same washstand, but only one of them the better tap.
  const areDifferent = new Set(products.map((one) => `${one.goodsId}/${sourceOf(one)}`)).size > 1
  return areDifferent && products.every(({ needs }) => needs!.length) ? products : []
}

/**
 * Whether several materials are missing altogether. Then the others are only fetched first, or an order was cancelled: spare cups of a whole
 * box take no place of the bases that follow tomorrow.
 */
const isOnlyPart = (missing: Map<string, number>, picked: { goods: string; number: number }[]) =>
  [...missing.keys()].filter((material) => numberIn(picked, material) <= 0).length > 1

/** Whether a material is missing though other pickings for these products can have left some, such as an opened bag of soles. */
function isStillMissing(products: ProductionLine[], missing: Map<string, number>, material = '', here = ''): boolean {
  const former = new Set(products.flatMap((one) => pickingsFor(one.callDocumentId)?.map(({ bill }) => bill) ?? []))
  former.delete(here)
  const left = sumUnits([...former], (id) => {
    const { lines } = bills.get<ProductionBill>(id)!
    return pickedOf(lines, material) - sumUnits(productsWithNeeds(lines), (one) => needsOf(one).get(material) ?? 0)
  })
  return left < mostThrift * (missing.get(material) ?? 0)
}

/** The materials of a picking that may be for only some of its products, which nobody can tell later. */
function forSomeProducts(lines: ProductionLine[]): string | undefined {
  const products = differentProducts(lines)
  if (!products.length) return undefined
  const materials = lines.filter(({ side }) => side === 'out')
  const { missing, replacedBy } = differenceFromNeeds(products, amountsOf(materials))
  const isNeeded = ({ goodsId }: ProductionLine) => products.some((one) => needsOf(one).has(goodsId))
  const substitute = materials.find((one) => isNeeded(one) && replacedBy(one.goodsId, true))?.goodsId
  const scarcer = substitute && replacedBy(substitute, true)
  // Old paint that goes into the new one is no extra.
  const others = materials.filter(
    (line) => !isNeeded(line) && products.every(({ goodsId }) => goodsId !== line.goodsId),
  )
  // Wooden boxes that are picked in the place of all cardboard ones are for the product that needs these.
  const [replaced] = missing.size === 1 && others.length === 1 ? [replacedBy(others[0].goodsId)] : []
  const users = replaced && !pickedOf(lines, replaced) ? products.filter((one) => needsOf(one).has(replaced)) : []
  const isForOne = new Set(users.map(({ goodsId }) => goodsId)).size === 1
  // The cloth of a customer costs nothing, but takes the place of some that does.
  const isFree = others.some(({ goodsId }) => !costOf(goodsId))
  const worthMissing = sumUnits([...missing], ([material, number]) => number * costOf(material))
  const worth = sumUnits(others, (line) => basicUnits(line) * costOf(line.goodsId))
  // Nor do plastic pens cost much, but who gets them has none of metal. Of a weaker essence one takes several times as much.
  // A few grams less of the alcohol are thrift.
  const scarce = [...missing].filter(([material, number]) => number * costOf(material) > notableFor(products))
  const isInstead = others.some((line) =>
    [...missing].some(([material, lack]) => {
      const part = basicUnits(line) / lack
      const isOnlyOne = scarce.length === 1 && scarce[0][0] === material && unitOf(material) === unitOf(line.goodsId)
      return isAsMuch(basicUnits(line), lack) || (isOnlyOne && part > 0.2 && part < 5)
    }),
  )
  /** Whether there is enough of another material, which no template names, for what is missing of one. */
  const isEnoughFor = (material: string, line: ProductionLine) =>
    unitOf(material) === unitOf(line.goodsId) && basicUnits(line) > mostThrift * (missing.get(material) ?? 0)
  // Black silicone costs about as much as the clear one, so it does not matter who has got which.
  const isAlike =
    others.length === 1 &&
    [...missing.keys()].some((material) => {
      const gap = Math.abs(costOf(others[0].goodsId) - costOf(material))
      return (
        isEnoughFor(material, others[0]) &&
        // It does not take the place of a single grip that is missing, too.
        missing.get(material)! > 0.2 * basicUnits(others[0]) &&
        products.every((one) => (needsOf(one).get(material) ?? 0) * gap < notableFor([one]))
      )
    })
  const isNotable =
    !isForOne &&
    !isAlike &&
    // Each customer's order counts, also if others have ordered more of the same.
    products.some((one) => Math.max(worth, isFree || isInstead ? worthMissing : 0) > notableFor([one]))
  const doubts = [
    doubtAboutSharedMaterials(isNotable ? others.map(({ goodsId }) => goodsId) : []),
    scarcer && !isOnlyPart(missing, amountsOf(materials)) && isStillMissing(products, missing, scarcer)
      ? doubtAboutSubstitute(substitute!, scarcer)
      : undefined,
  ]
  return doubts.filter(Boolean).join('\n') || undefined
}

/**
 * The question about a material that took the place of another one in a picking of these rests. Whole bars and sheets have hidden that at
 * the picking: only what is left of them tells it.
 */
export function doubtAboutLeftSubstitute({ lines }: ProductionBill): string | undefined {
  const pickings = new Set(lines.flatMap((line) => sourceOf(line) ?? []))
  const doubts = [...pickings].flatMap((id) => {
    const picked = bills.get<ProductionBill>(id)!.lines
    const products = differentProducts(picked)
    const returned = amountsOf(lines.filter((line) => sourceOf(line) === id))
    const back = [...returnsTo(id), ...returned].map(({ goods, number }) => ({ goods, number: -number }))
    const left = [...amountsOf(picked.filter(({ side }) => side === 'out')), ...back]
    const { missing, replacedBy } = differenceFromNeeds(products, left)
    if (isOnlyPart(missing, left)) return []
    const substitute = products
      .flatMap((one) => [...needsOf(one).keys()])
      .find((material) => numberIn(left, material) && isStillMissing(products, missing, replacedBy(material), id))
    return substitute ? doubtAboutSubstituteLeft(substitute, replacedBy(substitute)!) : []
  })
  return doubts.at(0)
}

/** Whether all former pickings for this product of a plan, if there are any, were for it by itself. */
function wasPickedAlone({ callDocumentId }: ProductionLine): boolean {
  const pickings = pickingsFor(callDocumentId) ?? []
  const isAlone = ({ bill }: (typeof pickings)[number]) =>
    productsOf(bills.get<ProductionBill>(bill)!).every((one) => one.callDocumentId === callDocumentId)
  return pickings.length > 0 && pickings.every(isAlone)
}

/** The first question that applies to a picking, whose lines note what the products need. */
export function doubtAboutPicking(lines: ProductionLine[]): string | undefined {
  const withoutTemplate = productsWithNeeds(lines).filter(({ needs }) => !needs!.length)
  const unasked = werePickedTogether(withoutTemplate) ? [] : withoutTemplate
  const equal = [...new Set(unasked.map(({ goodsId }) => goodsId))]
  const madeToOrder = namedForPlans(unasked).filter((goodsId) => !steadyCost(goodsId, ''))
  const alone = withoutTemplate.filter(wasPickedAlone)
  const hasOthers = alone.length < productsWithNeeds(lines).length
  const first =
    doubtAboutPickedAlone(hasOthers ? alone.map(({ goodsId }) => goodsId) : []) ??
    doubtAboutRests(takersOfRests(lines).map(({ goodsId }) => goodsId)) ??
    doubtAboutEqualCosts(equal.length > 1 ? equal : [], '每种成品') ??
    doubtAboutEqualCosts(madeToOrder, '每张计划') ??
    doubtAboutOthersNamed(doubtfulProducts(lines).map(({ goodsId }) => goodsId)) ??
    forSomeProducts(lines)
  // Who does not mind how a badge is shared must still hear that each plan would get a part of the cloth.
  return [first, doubtAboutSeveralPlans(sharedByPlans(lines))].filter(Boolean).join('\n') || undefined
}
