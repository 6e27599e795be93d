-- The subjects whose words the person wants.
CREATE TABLE enabled_term_packs (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  family TEXT NOT NULL,
  PRIMARY KEY (user_id, family)
) STRICT;

-- Words of a pack that the person does not want.
CREATE TABLE hidden_pack_words (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  pack_id TEXT NOT NULL,
  term_key TEXT NOT NULL,
  PRIMARY KEY (user_id, pack_id, term_key)
) STRICT;
