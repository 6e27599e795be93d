import { type ComponentType, type ReactElement, use } from 'react'

type LoadPage = () => Promise<{ default: ComponentType }>

/** Like React's `lazy`, but a page that was preloaded is drawn at once, without suspending a first time. */
export function lazyPage(load: LoadPage): { element: ReactElement; preload: LoadPage } {
  let loading: ReturnType<LoadPage> | undefined

  function preload() {
    if (loading) return loading
    const started = load()
    loading = started
    // `use` reads a promise that says it is fulfilled without waiting. A failure shows when the page is opened.
    started.then(
      (value) => Object.assign(started, { status: 'fulfilled', value }),
      () => {},
    )
    return started
  }

  return { element: <LoadedPage load={preload} />, preload }
}

function LoadedPage({ load }: { load: LoadPage }) {
  const { default: Page } = use(load())
  return <Page />
}
