/** Does to the page what a phone does to an app when its user asks for larger text. */
export function enlargeText(factor: number) {
  if (factor === 1) return
  const { insertRule } = CSSStyleSheet.prototype
  CSSStyleSheet.prototype.insertRule = function (rule, index) {
    const enlarged = rule.replace(
      /(font-size|line-height):\s*([\d.]+)px/g,
      (_, property, size) => `${property}:${size * factor}px`,
    )
    return insertRule.call(this, enlarged, index)
  }
}
