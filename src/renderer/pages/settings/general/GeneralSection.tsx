import { SettingsCards } from '../SettingsCards'
import { AccountCard } from './AccountCard'
import { AppLanguageCard } from './AppLanguageCard'
import { SummaryDetailCard } from './SummaryDetailCard'

export function GeneralSection() {
  return (
    <SettingsCards
      cards={{ language: <AppLanguageCard />, summaryDetail: <SummaryDetailCard />, account: <AccountCard /> }}
    />
  )
}
