UPDATE public_settings SET audience = 'everyone' WHERE key = 'desktop_auto_engine';
