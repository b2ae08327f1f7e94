/**
 * Holds the title, introduction and time of the user manual.
 */
export const manual = {
  title: 'Stockbook 使用手册',
  introduction: '从建账、开单到收款和看报表，常见的问题都在这里。',
  time: '2026-12-26 09:00:00',
}
