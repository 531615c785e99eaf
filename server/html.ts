/** Markup that is inserted into a page without escaping. */
class Markup {
  constructor(readonly text: string) {}
  toString() {
    return this.text
  }
}
type Content = Markup | string | number | false | null | undefined | Content[]

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

function toMarkup(content: Content): string {
  if (Array.isArray(content)) return content.map(toMarkup).join('')
  if (content instanceof Markup) return content.text
  return content || content === 0
    ? String(content).replace(/[&<>"']/g, (character) => ENTITIES[character]!)
    : ''
}

/** Template tag for markup. Values are escaped unless they were made by `html`. */
export const html = (parts: TemplateStringsArray, ...values: Content[]) =>
  new Markup(parts.reduce((text, part, i) => text + toMarkup(values[i - 1]) + part))

/** A page for a customer's phone, styled like the app. */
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
