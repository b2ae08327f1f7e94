/** The name of the software maker, on the contact pages and at the foot of printed and shared bills. */
export const makerName = '鹤鸣溪'
export const creditLine = `${makerName}软件技术支持`
