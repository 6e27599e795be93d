-- What is still to do, apart from the words of the recordings: to find it there would mean to read past all of them.
CREATE TABLE open_action_items (
  transcript_id TEXT NOT NULL REFERENCES transcripts ON DELETE CASCADE,
  key TEXT NOT NULL,
  position INTEGER NOT NULL,
  action TEXT NOT NULL,
  owner TEXT,
  due TEXT,
  PRIMARY KEY (transcript_id, key)
) STRICT;

CREATE VIEW open_items_of_contents AS
SELECT transcript_id, item.value ->> 'key' AS key, item.key AS position, item.value ->> 'action' AS action,
       item.value ->> 'owner' AS owner, item.value ->> 'due' AS due
FROM transcript_contents, json_each(iif(json_valid(action_items_json), action_items_json, '[]')) AS item
WHERE item.type = 'object' AND NOT coalesce(item.value ->> 'done', 0)
  AND item.value ->> 'key' IS NOT NULL AND item.value ->> 'action' IS NOT NULL;

INSERT OR IGNORE INTO open_action_items SELECT * FROM open_items_of_contents;

CREATE TRIGGER action_items_insert AFTER INSERT ON transcript_contents
BEGIN
  DELETE FROM open_action_items WHERE transcript_id = new.transcript_id;
  INSERT OR IGNORE INTO open_action_items SELECT * FROM open_items_of_contents WHERE transcript_id = new.transcript_id;
END;
CREATE TRIGGER action_items_update AFTER UPDATE OF action_items_json ON transcript_contents
BEGIN
  DELETE FROM open_action_items WHERE transcript_id = new.transcript_id;
  INSERT OR IGNORE INTO open_action_items SELECT * FROM open_items_of_contents WHERE transcript_id = new.transcript_id;
END;
