import type { Flag, JsonText, NumberText } from './values'

/** The window, the start, the tray and the language of the application. */
export interface AppSettings {
  launch_on_startup: Flag
  start_minimized: Flag
  main_window_state: JsonText
  /** In half steps; 0 is 100 %. */
  zoom_level: NumberText
  theme_mode: string
  /** A language code, or `auto` for the system's. */
  ui_language: string
  /** The texts of the main process, as the page last published them. */
  main_strings: JsonText
  /** How many minutes before an event the person is reminded of it; 0 for never. */
  calendar_reminder_min: NumberText
  calendar_in_tray: Flag
  calendar_tray_count: NumberText
  db_recovery_notice: JsonText
}
