import { useNavigate } from 'react-router'

/** The browser's Back, for a page that is drawn without the application's frame. */
export function BackButton() {
  const navigate = useNavigate()
  return (
    <button type="button" onClick={() => navigate(-1)}>
      Back
    </button>
  )
}
