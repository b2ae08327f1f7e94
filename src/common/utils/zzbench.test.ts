/*
 * Prints timings of the number helpers for the same 1000 random amounts as numbers and in two text
 * forms; it asserts nothing.
 */
import { test } from 'vitest'
import * as n from '@/common/utils/numbers'
const vals = Array.from({length:1000},(_,i)=>Math.round(Math.random()*1e8)/100)
const texts = vals.map(v=>v.toFixed(2))
const commas = vals.map(v=>n.valueFixed(v,2,true))
/**
 * Milliseconds per run equal microseconds per value only because a run covers 1000 values.
 */
const t=(name:string,f:()=>unknown)=>{for(let r=0;r<50;r++)f();const s=performance.now();for(let r=0;r<100;r++)f();console.log(name,((performance.now()-s)/100).toFixed(3),'us per op')}
test('b',()=>{
 for (const [k,l] of Object.entries({vals,texts,commas})) {
  t(k+' sum',()=>n.accAddMoreParam(l))
  t(k+' mul',()=>l.map(v=>n.accMul(v,3)))
  t(k+' sub',()=>l.map(v=>n.accSub(v,3)))
  t(k+' fixed',()=>l.map(v=>n.valueFixed(v,2,true)))
  t(k+' price',()=>l.map(v=>n.formatPrice(v)))
 }
})
