import { AccountCard } from './AccountCard'
import { AppearanceCard } from './AppearanceCard'
import { AppLanguageCard } from './AppLanguageCard'

export function GeneralSection() {
  return (
    <>
      <AccountCard />
      <AppLanguageCard />
      <AppearanceCard />
    </>
  )
}
