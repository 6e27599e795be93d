import { isRecord } from '@shared/json'
import { parseAst } from 'vite'

/**
 * What a source file uses of the bridge, as paths such as `offline.queue.retry`: directly, through a constant or parameter,
 * or by taking an object apart.
 */
export function findBridgeUses(file: string, source: string): Set<string> {
  const uses = new Set<string>()
  const names = new Map([
    ['desktop', ''],
    ['desktopAPI', ''],
  ])

  function pathOf(node: unknown): string | undefined {
    if (!isRecord(node)) return undefined
    if (node.type === 'Identifier') return names.get(String(node.name))
    if (node.type === 'ChainExpression') return pathOf(node.expression)
    if (node.type !== 'MemberExpression' || node.computed || !isRecord(node.property)) return undefined
    const path = pathOf(node.object)
    return path === undefined ? undefined : join(path, String(node.property.name))
  }

  function bind(target: unknown, path: string): void {
    if (!isRecord(target)) return
    if (target.type === 'Identifier') names.set(String(target.name), path)
    if (target.type !== 'ObjectPattern') return
    for (const { key, value } of target.properties as Record<string, unknown>[]) {
      if (isRecord(key)) bind(value, join(path, String(key.name)))
    }
  }

  function visit(node: unknown): void {
    if (Array.isArray(node)) for (const child of node) visit(child)
    if (!isRecord(node)) return
    const path = pathOf(node)
    const constant = node.type === 'VariableDeclarator' ? pathOf(node.init) : undefined
    const parameter = node.type === 'AssignmentPattern' ? pathOf(node.right) : undefined
    if (path !== undefined) uses.add(path)
    else if (constant !== undefined) bind(node.id, constant)
    else if (parameter !== undefined) bind(node.left, parameter)
    else for (const child of Object.values(node)) visit(child)
  }

  visit(parseAst(source, { lang: file.endsWith('x') ? 'tsx' : 'ts' }))
  return uses
}

const join = (path: string, name: string) => (path ? `${path}.${name}` : name)
