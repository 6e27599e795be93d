-- The index has "е" for the Russian "ё" now. Until a recording is read again, it is found as before.
UPDATE search_documents SET is_stale = 1;
