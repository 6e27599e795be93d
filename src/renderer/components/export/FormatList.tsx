/*
 * Draws the export formats as a grid of buttons, built from SHEET_FORMATS with icon, name and
 * description from FORMAT_META. It keeps no state: the parent passes the chosen format and learns
 * of a click through onChoose.
 */
import { cn } from '@renderer/components/ui/cn'
import { SHEET_FORMATS, type SheetFormat } from '@renderer/lib/export/preferences'
import { useT } from '@renderer/lib/i18n'
import { FORMAT_META } from './formats'
import { exportSheetWords } from './words'

interface FormatListProps {
  chosen: SheetFormat
  isLocal: boolean
  onChoose(format: SheetFormat): void
}

/**
 * aria-pressed does double work: it tells assistive technology which format is chosen, and the
 * aria-pressed: class colours that button.
 */
export function FormatList({ chosen, isLocal, onChoose }: FormatListProps) {
  const { t } = useT(exportSheetWords)
  return (
    <section className="flex flex-col gap-2">
      <h3 className="font-label text-small text-tx2">{t('exportFormat')}</h3>
      <div className="grid @min-[30rem]/controls:grid-cols-3 grid-cols-1 gap-0.5">
        {SHEET_FORMATS.map((format) => {
          // The capital is needed, since JSX would read a lower-case icon as an HTML tag.
          const { icon: Icon, name, about } = FORMAT_META[format]
          // PowerPoint is kept in the list for a local recording, but it cannot be pressed and
          // says why instead of describing itself.
          const isMissing = isLocal && format === 'pptx'
          return (
            <button
              key={format}
              type="button"
              aria-pressed={format === chosen}
              title={isMissing ? t('exportOnlyCloud') : undefined}
              disabled={isMissing}
              onClick={() => onChoose(format)}
              className={cn(
                'flex items-center gap-3 rounded-control px-3 py-1 text-start @min-[30rem]/controls:py-2 transition-colors hover:bg-hover',
                'aria-pressed:bg-here disabled:pointer-events-none disabled:opacity-50',
              )}
            >
              <Icon aria-hidden className="size-4.5 shrink-0 text-tx2" />
              <span className="flex min-w-0 flex-col">
                <span className="font-label">{t(name)}</span>
                {/* Where there is little room, the preview says it better. */}
                <span className="@min-[30rem]/controls:sr-only text-note text-tx3">
                  {t(isMissing ? 'exportOnlyCloud' : about)}
                </span>
              </span>
            </button>
          )
        })}
      </div>
    </section>
  )
}
