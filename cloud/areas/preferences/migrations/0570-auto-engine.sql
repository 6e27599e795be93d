INSERT OR IGNORE INTO public_settings (key, audience) VALUES ('desktop_auto_engine', 'staff');
