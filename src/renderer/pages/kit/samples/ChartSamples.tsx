import { AreaSpline, Donut, HeatStrip, Ring, Sparkline, StackedBars } from '@renderer/components/charts/Charts'
import { CHART } from '@renderer/components/charts/drawing'
import { useT } from '@renderer/lib/i18n'
import { kitPageWords } from '../words'
import { Sample } from './Sample'

const WEEK = [40, 0, 12, 90, 60]

export function ChartSamples() {
  const { t, number } = useT(kitPageWords)
  const label = t('chartMinutes')
  return (
    <Sample caption="charts" stacked>
      <AreaSpline label={label} values={WEEK} slots={7} height={110} />
      <StackedBars
        label={label}
        bars={[[60, 20, 0, 5], [100, 0, 30, 0], [20, 10], [0, 45], null, null, null]}
        series={[CHART.blue, CHART.emerald, CHART.amber, CHART.slate]}
        labels={['M', 'T', 'W', 'T', 'F', 'S', 'S']}
        notes={[{ index: 1, text: number(130), strong: true }]}
        highlightIndex={3}
      />
      <HeatStrip label={label} values={[...WEEK, null, null]} highlightIndex={4} />
      <div className="flex items-center gap-5">
        <Ring
          label={label}
          used={1439}
          total={3500}
          marker={0.47}
          centerValue={number(1439)}
          centerCaption={t('chartOf', { total: 3500 })}
          size={110}
          className="flex-1"
        />
        <Donut
          label={label}
          segments={[
            { value: 1046, color: CHART.accent },
            { value: 232, color: CHART.ai },
            { value: 76, color: CHART.accentSoft },
          ]}
          centerValue={number(1354)}
          size={110}
          className="flex-1"
        />
        <Sparkline values={WEEK} className="flex-1" />
      </div>
    </Sample>
  )
}
