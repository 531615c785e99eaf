/** Markup that may stand in a page as it is. */
class Markup {
  constructor(readonly text: string) {}
  toString() {
    return this.text
  }
}
type Content = Markup | string | number | false | null | undefined | Content[]

const signs: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

function written(content: Content): string {
  if (Array.isArray(content)) return content.map(written).join('')
  if (content instanceof Markup) return content.text
  return content || content === 0 ? String(content).replace(/[&<>"']/g, (sign) => signs[sign]!) : ''
}

/** Writes markup; every value in it is shown as text unless it was written by `html` itself. */
export const html = (parts: TemplateStringsArray, ...values: Content[]) =>
  new Markup(parts.reduce((text, part, i) => text + written(values[i - 1]) + part))

/** A page for a customer's phone, in the look of the app. */
export const phonePage = (title: string, content: Markup) =>
  html`<!doctype html>
    <html lang="zh-Hans">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width, initial-scale=1" />
        <title>${title}</title>
        <link rel="stylesheet" href="/share_web/look.css" />
      </head>
      <body>
        <main>${content}</main>
      </body>
    </html>`.text
