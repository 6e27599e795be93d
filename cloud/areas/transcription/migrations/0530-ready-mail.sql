-- The e-mail about a ready recording names it, and may hold its summary.
CREATE TRIGGER transcript_leaves_mail AFTER DELETE ON transcripts
BEGIN
  DELETE FROM mail WHERE kind = 'ready:' || old.id;
END;
