/** The notes page of a running meeting. The panel's window lives on it, and the main window shows it too. */
export const NOTES_ROUTE = '/meeting-notes'

/** The query stays when the panel's window goes to another route. It holds the title that the window opened with. */
export const NOTES_PANEL_TITLE = new URLSearchParams(location.search).get('notes-panel')

export const IS_NOTES_PANEL_WINDOW = NOTES_PANEL_TITLE !== null
