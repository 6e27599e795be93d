/*
 * Draws a link home with the looks of a button; `asChild` hands the styling to the link, so it
 * navigates through the router.
 */
import { Button, type ButtonVariant } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import { Link } from 'react-router'
import { pageWords } from './words'

export function GoHomeButton({ variant }: { variant?: ButtonVariant }) {
  const { t } = useT(pageWords)
  return (
    <Button asChild variant={variant}>
      <Link to={PLACES.home.href}>{t('goHome')}</Link>
    </Button>
  )
}
