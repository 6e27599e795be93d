import { getTemplateIcon } from './icons'

interface TemplateIconProps {
  name: string
  category?: string | null
  emoji?: string | null
  /** Of the icon inside the square, in pixels. */
  size?: number
}

export function TemplateIcon({ name, category, emoji, size = 18 }: TemplateIconProps) {
  const Icon = getTemplateIcon(name, category, emoji)
  return (
    <span className="shrink-0 rounded-chip bg-fill text-tx2" style={{ padding: Math.round(size / 3) }}>
      <Icon size={size} />
    </span>
  )
}
