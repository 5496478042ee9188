// The rules of the house, for the linter: who may import whom, and what a question mark after `app.` means.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, relative, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

const SRC = fileURLToPath(new URL('../../src', import.meta.url))

/** The subsystem that a file belongs to: the folder right below `src`. Files beside those folders join them and belong to none. */
const roomOf = file => {
  const [room, ...inside] = relative(SRC, file).split(/[\\/]/)
  return room !== '..' && inside.length ? room : undefined
}

const throughApp = {
  create(context) {
    const from = roomOf(context.filename)
    const check = (node, source, types) => {
      if (!from || types || typeof source?.value !== 'string' || !source.value.startsWith('.')) return
      const to = roomOf(resolve(dirname(context.filename), source.value, '_'))
      if (to && to !== from && to !== 'core')
        context.report({ node, message: `${from} reaches ${to} through \`app\` (core/app.ts), or imports types only.` })
    }
    return {
      ImportDeclaration: node => check(node, node.source, node.importKind === 'type'),
      ExportNamedDeclaration: node => check(node, node.source, node.exportKind === 'type'),
      ExportAllDeclaration: node => check(node, node.source, node.exportKind === 'type'),
      ImportExpression: node => check(node, node.source, false),
    }
  },
}

let maybeMissing
/** What an `index.ts` declares with a question mark. */
function missing() {
  if (maybeMissing) return maybeMissing
  const doors = readdirSync(SRC)
    .map(room => resolve(SRC, room, 'index.ts'))
    .filter(existsSync)
    .map(file => readFileSync(file, 'utf8'))
  return (maybeMissing = new Set(
    doors.flatMap(text => [...text.matchAll(/^ {4}([\w$]+)\?[(:]/gm)].map(([, name]) => name)),
  ))
}

const questionMark = {
  create(context) {
    if (!roomOf(context.filename) || /\.(test|fixture)\.ts$/.test(context.filename)) return {}
    const check = (node, member) => {
      if (!node.optional || member?.type !== 'MemberExpression' || member.object.name !== 'app' || member.computed)
        return
      if (!missing().has(member.property.name))
        context.report({
          node,
          message: `\`app.${member.property.name}\` is always there: without the question mark a failure is heard.`,
        })
    }
    return { CallExpression: node => check(node, node.callee), MemberExpression: node => check(node, node.object) }
  },
}

/** The formatter would make a line break of it, and nobody sees any more that a space was meant. */
const lostSpace = {
  create: context => ({
    TaggedTemplateExpression({ tag, quasi }) {
      if (tag.name !== 'html') return
      quasi.quasis.forEach((node, at) => {
        const { raw } = node.value
        if ((at && /^ +<[^/]/.test(raw)) || (!node.tail && /<\/\w+> +$/.test(raw)))
          context.report({
            node,
            message:
              "Between a tag and a value a space prints nothing: write ${' '}, or a line break where none is meant.",
          })
      })
    },
  }),
}

export default {
  meta: { name: 'house' },
  rules: { 'through-app': throughApp, 'question-mark': questionMark, 'lost-space': lostSpace },
}
