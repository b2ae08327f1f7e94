/** Who makes the application, as the contact pages and the credit lines of printed and shared bills name them. */
export const makerName = '鹤鸣溪'
export const creditLine = `${makerName}软件技术支持`
