import type { Plugin } from 'postcss'

/** Converts the CSS unit `upx`, 1/750 of the screen's width, to `vw`. */
export function upxUnit(): Plugin {
  const toVw = (text: string) =>
    text.replace(
      /(?<![\w#-])(-?\d*\.?\d+)upx\b/g,
      (_, n: string) => `${+((Number(n) / 750) * 100).toFixed(4)}vw`,
    )
  return {
    postcssPlugin: 'upx-unit',
    Declaration(declaration) {
      if (declaration.value.includes('upx')) declaration.value = toVw(declaration.value)
    },
    AtRule(rule) {
      if (rule.params.includes('upx')) rule.params = toVw(rule.params)
    },
  }
}
